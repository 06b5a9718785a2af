"""Small pictures, pixel by pixel, and the PNG files they go to."""
import random
import struct
import zlib


class Picture:
    def __init__(self, width, height, color=(0, 0, 0, 0)):
        self.width, self.height = width, height
        self.rows = [[color] * width for _ in range(height)]

    def set(self, x, y, color):
        """Lays a colour over a pixel; the fourth number is how much it covers, 255 when left out."""
        x, y = int(x), int(y)
        if not (0 <= x < self.width and 0 <= y < self.height):
            return
        if len(color) == 3:
            color += (255,)
        below, a = self.rows[y][x], color[3]
        if a < 255 and below[3]:
            color = tuple((n * a + o * (255 - a)) // 255 for n, o in zip(color[:3], below)) + (below[3],)
        self.rows[y][x] = color

    def rect(self, x, y, width, height, color):
        for j in range(int(y), int(y + height)):
            for i in range(int(x), int(x + width)):
                self.set(i, j, color)

    def disc(self, cx, cy, radius, color, squash=1.0):
        for j in range(int(cy - radius), int(cy + radius) + 1):
            for i in range(int(cx - radius), int(cx + radius) + 1):
                if (i + 0.5 - cx) ** 2 + ((j + 0.5 - cy) / squash) ** 2 <= radius * radius:
                    self.set(i, j, color)

    def line(self, x0, y0, x1, y1, color, width=1):
        steps = int(max(abs(x1 - x0), abs(y1 - y0))) * 2 + 1
        for s in range(steps + 1):
            x, y = x0 + (x1 - x0) * s / steps, y0 + (y1 - y0) * s / steps
            self.rect(round(x - width / 2 + 0.01), round(y - width / 2 + 0.01), width, width, color)

    def grain(self, rng, amount, share=1.0):
        """Makes pixels a little lighter or darker."""
        for row in self.rows:
            for x, (r, g, b, a) in enumerate(row):
                if a and rng.random() < share:
                    d = rng.randint(-amount, amount)
                    row[x] = tuple(max(0, min(255, c + d)) for c in (r, g, b)) + (a,)

    def paste(self, other, x, y):
        for j, row in enumerate(other.rows):
            for i, color in enumerate(row):
                if color[3]:
                    self.set(x + i, y + j, color)

    def save(self, path):
        raw = b"".join(b"\0" + bytes(c for pixel in row for c in pixel) for row in self.rows)
        chunk = lambda kind, data: (
            struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
        )
        with open(path, "wb") as file:
            file.write(
                b"\x89PNG\r\n\x1a\n"
                + chunk(b"IHDR", struct.pack(">IIBBBBB", self.width, self.height, 8, 6, 0, 0, 0))
                + chunk(b"IDAT", zlib.compress(raw, 9))
                + chunk(b"IEND", b"")
            )


def seeded(text):
    return random.Random(text)
