// A picture of a model with a line around it, _OutlineDist texels wide.
uniform vec4 _OutlineColor;
uniform float _OutlineDist;

vec4 Shade(Pixel pixel) {
  vec2 texel = _OutlineDist / vec2(textureSize(_MainTex, 0));
  float around = 0.0;
  for (float turn = 0.0; turn < 6.2; turn += 0.3927) {
    around = max(around, Texel(pixel.Uv + vec2(cos(turn), sin(turn)) * texel).a);
  }
  vec4 color = Texel(pixel.Uv);
  return (color + vec4(_OutlineColor.rgb, 1.0) * around * (1.0 - color.a)) * pixel.Color;
}
