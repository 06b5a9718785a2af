// The picture of a model as a sprite: with a line around it, _OutlineDist texels wide, and with light that is
// added while it flashes.
uniform vec4 _Color, _OutlineColor, _Intensity;
uniform float _OutlineDist;

vec4 Shade(Pixel pixel) {
  vec2 texel = _OutlineDist / vec2(textureSize(_MainTex, 0));
  float around = 0.0;
  for (float turn = 0.0; turn < 6.2; turn += 0.5236) {
    around = max(around, Texel(pixel.Uv + vec2(cos(turn), sin(turn)) * texel).a);
  }
  vec4 color = Texel(pixel.Uv);
  color.rgb += _Intensity.rgb * color.a;
  color += vec4(_OutlineColor.rgb, 1.0) * around * (1.0 - color.a);
  return color * vec4(_Color.rgb * _Color.a, _Color.a) * pixel.Color;
}
