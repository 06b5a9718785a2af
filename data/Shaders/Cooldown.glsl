// The part of a ring that is still to be waited for: _FillAmount of it, which gives way clockwise from the top.
uniform float _FillAmount;

vec4 Shade(Pixel pixel) {
  vec2 from = pixel.Place - 0.5;
  float turn = fract(atan(from.x, from.y) / 6.2831853);
  return turn < 1.0 - _FillAmount ? vec4(0.0) : Texel(pixel.Uv) * pixel.Color;
}
