// Covers what the mask doesn't show: everything outside of the house that the player is in.
uniform vec4 _Color;

vec4 Shade(Pixel pixel) {
  float cover = _Color.a * (1.0 - Texel(pixel.Place).a);
  return vec4(_Color.rgb * cover, cover);
}
