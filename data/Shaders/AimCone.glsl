// How far a blow or a shot reaches. While it charges, the part of _Cutoff at the far end is still pale.
uniform float _Cutoff;

vec4 Shade(Pixel pixel) {
  vec4 color = Texel(pixel.Uv) * pixel.Color;
  return pixel.Place.y > 1.0 - _Cutoff ? color * 0.35 : color;
}
