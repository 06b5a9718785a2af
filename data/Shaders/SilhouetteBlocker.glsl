// For the silhouette camera: figures leave the number of their colour, and scenery that is drawn over them
// marks them as hidden.
uniform float _SilhouetteColor;

vec4 Shade(Pixel pixel) {
  if (Texel(pixel.Uv).a * pixel.Color.a < 0.5) return vec4(0.0);
  return _SilhouetteColor > 0.0 ? vec4(_SilhouetteColor, 0.0, 0.0, 1.0) : vec4(0.0, 1.0, 0.0, 0.0);
}
