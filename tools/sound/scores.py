"""Music and signals, written as notes and played by fluidsynth.

A part is a line of notes "NAME:BEATS", "r" for a rest, several names at once joined by "+"."""
import struct
import subprocess
import tempfile
import wave

from synth import *

SOUND_FONT = "/usr/share/sounds/sf2/FluidR3_GM.sf2"
STEPS = {"C": 0, "D": 2, "E": 4, "F": 5, "G": 7, "A": 9, "B": 11}

# General MIDI's numbers
FLUTE, OCARINA, CLARINET, MARIMBA, GLOCKENSPIEL, PIZZICATO, BASS, HORN, BRASS, TIMPANI, STRINGS, HARP = (
    73, 79, 71, 12, 9, 45, 32, 60, 61, 47, 48, 46)
DRUMS = 9  # this channel


def pitch(name):
    step = STEPS[name[0]] + name.count("#") - name.count("b")
    return 12 * (int(name[-1]) + 1) + step


def line(text, velocity=80, at=0.0, legato=0.92):
    """Notes as (beat, beats, pitch, velocity)."""
    notes = []
    for word in text.split():
        names, beats = word.split(":")
        if names != "r":
            notes += [(at, float(beats) * legato, pitch(name), velocity) for name in names.split("+")]
        at += float(beats)
    return notes


def beats_of(text):
    return sum(float(word.split(":")[1]) for word in text.split())


def drum(key, pattern, velocity, bars, at=0.0):
    """A pattern of sixteenths, x and o (softer), for so many bars."""
    return [
        (at + 4 * bar + i / 4, 0.2, key, velocity if hit == "x" else velocity * 0.6)
        for bar in range(bars)
        for i, hit in enumerate(pattern)
        if hit != "."
    ]


def midi(parts, tempo):
    """parts: (program, channel, volume, pan, notes)"""

    def var(n):
        out = [n & 127]
        while n := n >> 7:
            out.insert(0, n & 127 | 128)
        return bytes(out)

    tracks = []
    for program, channel, volume, pan, notes in parts:
        events = [(0, 0, bytes([0xC0 | channel, program])), (0, 0, bytes([0xB0 | channel, 7, volume])), (0, 0, bytes([0xB0 | channel, 10, pan]))]
        for at, length, key, velocity in notes:
            events.append((round(at * 480), 2, bytes([0x90 | channel, key, int(velocity)])))
            events.append((round((at + length) * 480), 1, bytes([0x80 | channel, key, 0])))
        data, now = b"", 0
        for tick, _, event in sorted(events):
            data += var(tick - now) + event
            now = tick
        tracks.append(data + b"\x00\xff\x2f\x00")
    tracks.insert(0, b"\x00\xff\x51\x03" + int(60e6 / tempo).to_bytes(3, "big") + b"\x00\xff\x2f\x00")
    return b"MThd" + struct.pack(">IHHH", 6, 1, len(tracks), 480) + b"".join(b"MTrk" + struct.pack(">I", len(t)) + t for t in tracks)


def play(parts, tempo):
    """Two channels of samples."""
    with tempfile.TemporaryDirectory() as folder:
        with open(folder + "/score.mid", "wb") as file:
            file.write(midi(parts, tempo))
        subprocess.run(["fluidsynth", "-ni", "-q", "-r", str(RATE), "-g", "0.5", "-o", "synth.chorus.active=0", "-o", "synth.reverb.room-size=0.4", "-F", folder + "/out.wav", SOUND_FONT, folder + "/score.mid"], check=True, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        with wave.open(folder + "/out.wav") as file:
            samples = np.frombuffer(file.readframes(file.getnframes()), "<i2")
    return samples.reshape(-1, 2).T / 32768.0


SONG_A = """D5:.5 G5:.5 B5:1 A5:.5 G5:.5 B5:1   C6:1 B5:.5 A5:.5 G5:1 E5:1
            D5:.5 F#5:.5 A5:1 G5:.5 F#5:.5 A5:1   B5:1 G5:1 r:1 D5:1
            E5:.5 G5:.5 C6:1 B5:.5 A5:.5 G5:1   B5:1 D6:1 B5:1 G5:1
            A5:.5 C6:.5 E6:1 D6:.5 C6:.5 A5:1   G5:2 r:2"""
SONG_B = """B5:1.5 G5:.5 E5:2   C6:1.5 B5:.5 G5:2   D6:1.5 B5:.5 G5:1 A5:1   A5:3 r:1
            B5:1.5 G5:.5 E5:1 G5:1   E6:1.5 D6:.5 C6:1 A5:1   C6:1 B5:1 A5:1 E5:1   F#5:1 A5:1 D6:2"""
CHORDS = {
    "G": "G3 B3 D4", "C": "G3 C4 E4", "D": "F#3 A3 D4", "Em": "G3 B3 E4", "Am": "A3 C4 E4", "D7": "F#3 C4 D4",
}
CHORDS_A = "G C D G C G Am G".split()
CHORDS_B = "Em C G D Em C Am D7".split()


def accompany(chords, at):
    bass, chops, rolls = [], [], []
    for bar, name in enumerate(chords):
        notes = [pitch(n) for n in CHORDS[name].split()]
        root = pitch(name.rstrip("m7") + "2")
        start = at + 4 * bar
        bass += [(start, 0.9, root, 88), (start + 1.5, 0.4, root, 60), (start + 2, 0.9, root + (7 if root < 45 else -5), 80)]
        chops += [(start + beat, 0.3, n, 58) for beat in (1, 3) for n in notes]
        chops += [(start + 3.5, 0.25, n, 44) for n in notes[1:]]
        pattern = [0, 1, 2, 1, 0, 1, 2, 1]
        rolls += [(start + i / 2, 0.4, notes[p] + 12, 62 if i % 4 == 0 else 46) for i, p in enumerate(pattern)]
    return bass, chops, rolls


def menu():
    melody, answer, bells, bass, chops, rolls, pads = [], [], [], [], [], [], []
    for section, (song, chords) in enumerate([(SONG_A, CHORDS_A), (SONG_A, CHORDS_A), (SONG_B, CHORDS_B), (SONG_A, CHORDS_A)]):
        at = 32.0 * section
        assert beats_of(song) == 32
        (answer if section == 2 else melody).extend(line(song, 92 if section != 2 else 84, at))
        if section in (1, 3):
            bells += line(song, 52, at, 0.5)
        if section >= 2:
            for bar, name in enumerate(chords):
                pads += [(at + 4 * bar, 3.9, pitch(n) + 12, 46) for n in CHORDS[name].split()]
        for whole, part in zip((bass, chops, rolls), accompany(chords, at)):
            whole += part
    drums = drum(70, "x.o.x.o.x.o.x.oo", 52, 32) + drum(36, "x.......x.o.....", 60, 32) + drum(76, "....x.......x..o", 46, 24, 32)
    parts = [(FLUTE, 0, 96, 64, melody), (CLARINET, 1, 92, 58, answer), (GLOCKENSPIEL, 2, 62, 80, bells), (BASS, 3, 100, 64, bass),
             (PIZZICATO, 4, 84, 44, chops), (MARIMBA, 5, 78, 84, rolls), (STRINGS, 6, 56, 64, pads), (0, DRUMS, 74, 64, drums)]
    return play(parts, 112), 128 * 60 / 112


def signal_of(tempo, parts, steps=0):
    """So many half-tones higher than written."""
    raised = [[(at, length, key + steps, velocity) for at, length, key, velocity in notes] for _, _, notes in parts]
    return play([(program, i, volume, 64, notes) for i, ((program, volume, _), notes) in enumerate(zip(parts, raised))], tempo)


MENU = -18  # decibels
SIGNALS = {
    # name: (decibels, folder, tempo, parts)
    "start": (-15, "Match", 132, [(BRASS, 110, line("G4+D5:.5 G4+D5:.5 G4+B4+G5:2", 105)), (TIMPANI, 115, line("G2:.5 G2:.5 G2:2", 110)), (GLOCKENSPIEL, 70, line("r:1 G5+B5:1", 70))]),
    "kill-double": (-16, "Match", 150, [(BRASS, 105, line("C5:.5 E5+G5:1", 105)), (TIMPANI, 110, line("C3:.5 G2:1", 105))]),
    "kill-triple": (-16, "Match", 150, [(BRASS, 108, line("C5:.5 E5:.5 G5+C6:1.5", 110)), (TIMPANI, 112, line("C3:.5 C3:.5 G2:1.5", 110))]),
    "kill-multi": (-15, "Match", 150, [(BRASS, 112, line("C5:.33 E5:.33 G5:.34 E5+G5+C6:2", 116)), (TIMPANI, 116, line("C3:.33 C3:.33 C3:.34 C3:2", 116)), (GLOCKENSPIEL, 80, line("r:1 C6+E6:1", 80))]),
    "shrine-soon": (-18, "Match", 100, [(HARP, 105, line("E4:.25 G4:.25 B4:.25 E5:1", 90)), (HORN, 80, line("r:.5 E4+B4:1.5", 70))]),
    "shrine": (-17, "Match", 100, [(HARP, 110, line("E4:.25 G4:.25 B4:.25 E5:.25 G5+B5:1", 96)), (HORN, 95, line("r:.75 E4+B4:.5 G4+D5:1.5", 85))]),
    "storm-warning": (-16, "Match", 96, [(HORN, 115, line("E3+B3:1 F3+C4:1.5", 110)), (TIMPANI, 118, line("E2:.25 E2:.25 E2:.25 E2:.25 F2:1.5", 110))]),
    "teams-five": (-17, "Match", 130, [(BRASS, 95, line("A4:.5 D5:1", 95)), (TIMPANI, 105, line("D3:.5 A2:1", 100))]),
    "teams-two": (-16, "Match", 130, [(BRASS, 110, line("D5:.5 D5:.5 A4+D5+F5:1.5", 110)), (TIMPANI, 115, line("D3:.5 D3:.5 A2:.25 A2:.25 A2:1", 112))]),
    "level-up": (-15, "Menu", 140, [(BRASS, 100, line("C5:.33 E5:.33 G5:.34 C5+E5+C6:2", 100)), (HARP, 105, line("C4:.2 E4:.2 G4:.2 C5:.2 E5:.2 G5:.2 C6:1.5", 92)), (GLOCKENSPIEL, 84, line("r:1 C6+E6:.5 G6:1.5", 82))]),
}
