// Everything outside of the circle lies in the dark, and its edge glows.
uniform vec4 _EyeCenter;
uniform float _Radius;

vec4 Shade(Pixel pixel) {
  vec2 from = pixel.World.xy - _EyeCenter.xy;
  float away = length(from) - _Radius + 0.25 * sin(atan(from.y, from.x) * 60.0 + _Time * 2.0);
  float drift = 0.5 + 0.5 * sin(from.x * 0.35 + _Time * 0.7) * sin(from.y * 0.3 - _Time * 0.5);
  float cover = smoothstep(0.0, 1.2, away) * mix(0.5, 0.62, drift);
  float edge = 0.85 * smoothstep(0.2, 0.05, abs(away)) + 0.3 * smoothstep(0.9, 0.0, abs(away));
  return mix(vec4(vec3(0.26, 0.12, 0.42) * cover, cover), vec4(0.93, 0.72, 1.0, 1.0), min(edge, 0.9));
}
