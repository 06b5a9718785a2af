// The level on the map: what lies in the storm is dark, and a line shows where the storm goes.
uniform vec4 _CurrentEyeCenter, _TargetEyeCenter;
uniform float _CurrentRadius, _TargetRadius;

vec4 Shade(Pixel pixel) {
  vec4 color = Texel(pixel.Uv) * pixel.Color;
  float away = distance(pixel.Uv, _CurrentEyeCenter.xy) - _CurrentRadius;
  color.rgb = mix(color.rgb, vec3(0.42, 0.16, 0.62) * color.a, 0.62 * smoothstep(0.0, 0.008, away));
  float next = abs(distance(pixel.Uv, _TargetEyeCenter.xy) - _TargetRadius);
  color.rgb = mix(color.rgb, vec3(color.a), smoothstep(0.006, 0.003, next));
  color.rgb = mix(color.rgb, vec3(0.85, 0.6, 1.0) * color.a, smoothstep(0.007, 0.004, abs(away)));
  return color;
}
