// Animals and things, softly lit from above as if by the sky.
#pragma depth on
uniform vec4 _Color;

vec4 Shade(Pixel pixel) {
  vec4 color = Texel(pixel.Uv) * _Color;
  float light = smoothstep(-1.0, 0.1, dot(pixel.Normal, vec3(0.35, 0.94, 0.0)));
  return vec4(color.rgb * mix(vec3(0.74, 0.62, 0.86), vec3(1.0), light), color.a);
}
