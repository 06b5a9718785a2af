// Animals and things, softly lit from above as if by the sky, with a little light around their rims.
// Keywords: ARMOR paints clothes over an animal's body, ARRAY is for several parts in one mesh, CLIPPED cuts off
// what is under water, SILHOUETTE shows the shape alone.
#pragma depth on
uniform vec4 _Color;
#ifdef CLIPPED
uniform float _ClipY;
uniform vec4 _ClipCenter;
#endif
#ifdef ARMOR
uniform sampler2D _ArmorTex;
#endif
#ifdef ARRAY
uniform sampler2D _Texture0, _Texture1, _Texture2, _Texture3, _Texture4, _Texture5, _Layered0, _Layered1;
#endif

// The body lies at the left of an animal's texture, over three eighths; what is painted on it covers only that.
const vec2 toPaint = vec2(8.0 / 3.0, 1.0);
vec4 Dressed(vec4 skin, vec4 paint) { return paint + skin * (1.0 - paint.a); }

vec4 Surface(Pixel pixel) {
#ifdef ARRAY
  vec2 uv = pixel.Uv;
  // Outside of the branches, where texels know their neighbours.
  vec2 dx = dFdx(uv), dy = dFdy(uv);
  int layer = int(pixel.Layer + 0.5);
  if (layer == 0) return textureGrad(_Texture0, uv, dx, dy);
  if (layer == 1) return textureGrad(_Texture1, uv, dx, dy);
  if (layer == 2) return textureGrad(_Texture2, uv, dx, dy);
  if (layer == 3) return textureGrad(_Texture3, uv, dx, dy);
  if (layer == 4) return textureGrad(_Texture4, uv, dx, dy);
  if (layer == 5) return textureGrad(_Texture5, uv, dx, dy);
  vec4 paint = uv.x < 0.375 ? textureGrad(_Layered1, uv * toPaint, dx * toPaint, dy * toPaint)
                          : vec4(0.0);
  return Dressed(textureGrad(_Layered0, uv, dx, dy), paint);
#elif defined(ARMOR)
  vec4 paint = texture(_ArmorTex, pixel.Uv * toPaint);
  return Dressed(Texel(pixel.Uv), pixel.Uv.x < 0.375 ? paint : vec4(0.0));
#else
  return Texel(pixel.Uv);
#endif
}

vec4 Shade(Pixel pixel) {
#ifdef CLIPPED
  if (pixel.World.y < _ClipCenter.y + _ClipY) discard;
#endif
#ifdef SILHOUETTE
  return vec4(_Color.rgb * _Color.a, _Color.a);
#else
  vec4 color = Surface(pixel) * _Color;
  if (color.a < 0.02) discard;
  vec3 normal = normalize(pixel.Normal);
  float light = smoothstep(-1.0, 0.1, dot(normal, vec3(0.35, 0.94, 0.0)));
  // Onlookers look along the z axis, from either side.
  float rim = smoothstep(0.45, 1.0, 1.0 - abs(normal.z)) * smoothstep(-0.1, 0.7, normal.y);
  return vec4(color.rgb * mix(vec3(0.74, 0.62, 0.86), vec3(1.0), light) + color.a * rim * vec3(0.2, 0.18, 0.14),
              color.a);
#endif
}
