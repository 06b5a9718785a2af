// Shows hidden figures through the scenery in front of them, each in the colour of its team.
uniform sampler2D _SilhouetteTex, _SilhouetteColorTex;
uniform float _Strength;

vec4 Shade(Pixel pixel) {
  vec4 seen = texture(_SilhouetteTex, pixel.Place);
  if (seen.a < 0.5 || seen.g < 0.5) return vec4(0.0);
  return texture(_SilhouetteColorTex, vec2(seen.r, 0.5)) * _Strength;
}
