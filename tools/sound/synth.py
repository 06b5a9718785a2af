"""What the recipes of effects.py are cooked with: tones, noises, filters and envelopes, as arrays of numpy.

Everything is seeded by the name of the clip, so that the same recipe gives the same bytes."""
import numpy as np
from scipy import signal

RATE = 44100


def seconds(length):
    return np.arange(int(length * RATE)) / RATE


def noise(length, rng):
    return rng.standard_normal(int(length * RATE))


def curve(length, *points):
    """A value over time, in straight lines through points (share of the length, value)."""
    at, values = zip(*points)
    return np.interp(np.linspace(0, 1, int(length * RATE)), at, values)


def tone(frequency, shape="sine"):
    """A tone whose frequency may change with every sample."""
    phase = np.cumsum(frequency) / RATE
    if shape == "sine":
        return np.sin(2 * np.pi * phase)
    if shape == "triangle":
        return 2 * np.abs(2 * (phase % 1) - 1) - 1
    return 2 * (phase % 1) - 1  # saw


def decay(length, half_life, attack=0.002):
    """Rises at once and falls to half in every half_life seconds."""
    t = seconds(length)
    return np.minimum(t / attack, 1) * 0.5 ** (t / half_life)


def band(sound, low, high, order=2):
    if low <= 0:
        return signal.sosfilt(signal.butter(order, high, "low", fs=RATE, output="sos"), sound)
    if high >= RATE / 2:
        return signal.sosfilt(signal.butter(order, low, "high", fs=RATE, output="sos"), sound)
    return signal.sosfilt(signal.butter(order, [low, high], "band", fs=RATE, output="sos"), sound)


def sweep(sound, centres, width=0.7):
    """A band that wanders: a state-variable filter whose centre may change with every sample."""
    out = np.empty_like(sound)
    low = mid = 0.0
    turns = 2 * np.sin(np.pi * np.minimum(centres, RATE / 7) / RATE)
    for i, (x, f) in enumerate(zip(sound, turns)):
        low += f * mid
        mid += f * (x - low - width * mid)
        out[i] = mid
    return out


def rings(length, partials, rng=None, spread=0.0):
    """Something struck: partials (frequency, strength, half-life), each a little off if there is a spread."""
    t = seconds(length)
    out = np.zeros_like(t)
    for frequency, strength, half_life in partials:
        if rng is not None:
            frequency *= 1 + spread * rng.uniform(-1, 1)
        out += strength * np.sin(2 * np.pi * frequency * t) * 0.5 ** (t / half_life)
    return out * np.minimum(t / 0.0015, 1)


WOOD = [(1, 1, 0.035), (2.57, 0.6, 0.022), (4.95, 0.35, 0.014), (7.3, 0.2, 0.01)]
METAL = [(1, 1, 0.16), (1.48, 0.7, 0.13), (2.74, 0.6, 0.1), (4.1, 0.5, 0.07), (5.9, 0.35, 0.05), (8.2, 0.25, 0.03)]
BELL = [(0.5, 0.5, 0.5), (1, 1, 0.45), (1.19, 0.3, 0.3), (2, 0.5, 0.28), (2.74, 0.25, 0.2), (3.76, 0.15, 0.12)]
SKIN = [(1, 1, 0.07), (1.59, 0.5, 0.04), (2.14, 0.35, 0.03), (2.65, 0.2, 0.02)]


def struck(kind, frequency, length, rng, spread=0.01):
    return rings(length, [(frequency * f, a, h) for f, a, h in kind], rng, spread)


def thump(length, high, low, half_life=0.05):
    """A body that is hit: a tone that falls at once."""
    t = seconds(length)
    return tone(low + (high - low) * 0.5 ** (t / 0.018)) * decay(length, half_life)


def voice(length, pitch, mouth, rng, breath=0.12):
    """An animal's cry: pitch over time, and formants (frequency, width, strength) of its mouth."""
    wobble = 1 + 0.012 * np.sin(2 * np.pi * rng.uniform(5, 8) * seconds(length) + rng.uniform(0, 6))
    source = tone(pitch * wobble, "saw") + breath * rng.standard_normal(len(pitch))
    return sum(strength * band(source, f - w / 2, f + w / 2, 1) for f, w, strength in mouth)


def mix(*layers):
    """Adds sounds that begin at different times: (seconds, sound) or a sound that begins at once."""
    layers = [layer if isinstance(layer, tuple) else (0, layer) for layer in layers]
    out = np.zeros(max(int(at * RATE) + len(sound) for at, sound in layers))
    for at, sound in layers:
        start = int(at * RATE)
        out[start : start + len(sound)] += sound
    return out


def room(sound, size, wet, rng):
    """A small room: size is how long it rings, in seconds."""
    tail = noise(size, rng) * 0.5 ** (seconds(size) / (size / 7))
    tail = band(tail, 250, 5000, 1)
    echo = signal.fftconvolve(sound, tail / np.sqrt(np.sum(tail**2)))
    out = np.concatenate([sound, np.zeros(len(echo) - len(sound))])
    return out + wet * echo


def loop(sound, overlap=0.5):
    """Fades the end into the beginning, so that it can go round without a seam."""
    n = int(overlap * RATE)
    fade = np.sin(np.linspace(0, np.pi / 2, n))
    out = sound[:-n].copy()
    out[:n] = out[:n] * fade + sound[-n:] * fade[::-1]
    return out


# The two filters of ITU-R BS.1770 at this rate: heads bring out high tones, and deep ones count less.
WEIGHTS = np.array([
    [1.53084123, -2.65097999, 1.16907908, 1, -1.66365511, 0.71259543],
    [1, -2, 1, 1, -1.98916967, 0.98919904],
])


def loudness(sound, lasting=False):
    """Decibels as ears weigh them (LUFS of one loudspeaker): of the loudest fifth of a second, or the mean of what goes
    on and on, without its pauses."""
    weighed = signal.sosfilt(WEIGHTS, np.atleast_2d(sound), axis=1)
    size = int((0.4 if lasting else 0.2) * RATE)
    power = np.pad(np.mean(weighed**2, axis=0), (0, max(0, size - weighed.shape[1])))
    sums = np.concatenate([[0], np.cumsum(power)])
    powers = (sums[size:] - sums[:-size])[:: RATE // 100] / size + 1e-12
    if lasting:
        heard = powers[powers > 1e-7]
        mean = np.mean(heard[heard > np.mean(heard) / 10]) if len(heard) else 1e-12
    else:
        mean = np.max(powers)
    return 10 * np.log10(mean) - 0.691


def level(sound, decibels, lasting=False, peak=0.84):
    """Brings a sound to a loudness. What would clip is pressed softly."""
    sound = sound - np.mean(sound, axis=-1, keepdims=True)
    for _ in range(8):  # pressing changes the loudness
        sound = sound * 10 ** ((decibels - loudness(sound, lasting)) / 20)
        if np.max(np.abs(sound)) <= peak:
            break
        sound = peak * np.tanh(sound / peak)
    return sound


def trim(sound, floor=0.0006):
    """Without the silence at its end, and with a last fade against clicks."""
    heard = np.nonzero(np.abs(sound) > floor)[0]
    sound = sound[: heard[-1] + 1] if len(heard) else sound
    n = min(len(sound), RATE // 200)
    sound[-n:] *= np.linspace(1, 0, n)
    return sound
