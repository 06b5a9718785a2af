// What the silhouette camera notes about each figure: the number of its colour, and in two parts how far down
// the screen it stands.
uniform float _SilhouetteColor, _YStrength;

vec4 Shade(Pixel pixel) {
  if (Texel(pixel.Uv).a < 0.5) return vec4(0.0);
  float place = _YStrength * 255.0;
  return vec4(_SilhouetteColor, floor(place) / 255.0, fract(place), 1.0);
}
