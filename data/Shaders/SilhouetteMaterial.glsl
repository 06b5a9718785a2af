// Scenery that lets those shine through who stand behind it, each in the colour of its team.
uniform sampler2D _SilhouetteTex, _SilhouetteColorTex;
uniform float _YStrength, _Strength;

vec4 Shade(Pixel pixel) {
  vec4 color = Texel(pixel.Uv) * pixel.Color;
  vec4 figure = texture(_SilhouetteTex, gl_FragCoord.xy / vec2(textureSize(_SilhouetteTex, 0)));
  // Who stands further down is in front.
  if (figure.a < 0.5 || figure.g + figure.b / 255.0 > _YStrength) return color;
  vec4 team = texture(_SilhouetteColorTex, vec2(figure.r, 0.5));
  return mix(color, vec4(team.rgb * color.a, color.a), _Strength * team.a);
}
