// The ground of a level. Each tile names a field of the sheet; soft kinds of ground run into each other along
// crooked lines, water laps at the shore, and what stands on the ground throws a soft shadow.
uniform sampler2D _Tiles;
uniform vec4 _Area;  // the lower left corner of the map, and its size

const vec2 fields = vec2(8.0, 4.0);

vec4 TileAt(vec2 tile) { return texelFetch(_Tiles, ivec2(clamp(tile, vec2(0.0), _Area.zw - 1.0)), 0); }

vec3 Field(vec4 tile, vec2 at) {
  float number = floor(tile.r * 255.0 / 8.0 + 0.5);
  if (tile.g > 0.3 && tile.g < 0.7) at += vec2(sin(_Time * 0.7 + at.y * 1.7), cos(_Time * 0.6 + at.x * 1.3)) * 0.08;
  vec2 place = clamp(fract(at / 4.0), 0.002, 0.998);
  vec2 field = vec2(mod(number, fields.x), fields.y - 1.0 - floor(number / fields.x));
  return texture(_MainTex, (field + place) / fields).rgb;
}

vec4 Shade(Pixel pixel) {
  vec2 at = pixel.World.xy - _Area.xy;
  vec4 own = TileAt(floor(at));
  vec3 color;
  float water = 0.0;
  if (own.g > 0.9) {
    color = Field(own, at);
  } else {
    // The fields repeat every four tiles: nobody sees it while they wander and lie in changing light.
    vec2 slow = vec2(sin(at.y * 0.23 + at.x * 0.05), sin(at.x * 0.19 - at.y * 0.07));
    vec2 soft = at + slow * 0.9;
    vec2 crooked = vec2(sin(at.y * 2.3 + sin(at.x * 1.1) * 2.0), sin(at.x * 2.1 + sin(at.y * 1.3) * 2.0)) * 0.14 +
                   vec2(sin(at.y * 6.1 + at.x), sin(at.x * 5.7 - at.y)) * 0.05;
    vec2 place = at + crooked - 0.5;
    vec2 corner = floor(place), share = place - corner;
    vec4 tiles[4];
    float weights[4];
    for (int i = 0; i < 4; ++i) {
      vec2 side = vec2(i & 1, i >> 1);
      tiles[i] = TileAt(corner + side);
      if (tiles[i].g > 0.9) tiles[i] = own;
      vec2 near = mix(1.0 - share, share, side);
      weights[i] = near.x * near.y;
      if (tiles[i].g > 0.3) water += weights[i];
    }
    if (tiles[0].r == tiles[1].r && tiles[0].r == tiles[2].r && tiles[0].r == tiles[3].r) {
      color = Field(tiles[0], soft);
    } else {
      float sum = 0.0;
      color = vec3(0.0);
      for (int i = 0; i < 4; ++i) {
        float same = 0.0;
        for (int k = 0; k < 4; ++k) same += tiles[k].r == tiles[i].r ? weights[k] : 0.0;
        // Depths of water fade; everything else has an edge.
        float weight = weights[i] * (water > 0.99 ? same : pow(same, 9.0)) + 1e-6;
        color += Field(tiles[i], soft) * weight;
        sum += weight;
      }
      color /= sum;
      if (water < 0.99) {
        float lap = 0.04 * sin(_Time * 1.6 + at.x * 0.9 + at.y * 0.7);
        color = mix(color, color * vec3(0.86, 0.82, 0.8), smoothstep(0.3, 0.44, water) * (1.0 - step(0.5, water)));
        color = mix(color, vec3(1.0), 0.85 * smoothstep(0.5, 0.53, water) * (1.0 - smoothstep(0.6 + lap, 0.64 + lap, water)));
      }
    }
    color *= 1.0 + 0.05 * slow.x * slow.y;
  }
  // The sun stands at the upper left.
  vec2 from = at + vec2(-0.28, 0.16) - 0.5;
  vec2 corner = floor(from), share = smoothstep(0.0, 1.0, from - corner);
  float shadow = mix(mix(TileAt(corner).b, TileAt(corner + vec2(1.0, 0.0)).b, share.x),
                     mix(TileAt(corner + vec2(0.0, 1.0)).b, TileAt(corner + 1.0).b, share.x), share.y);
  color *= mix(vec3(1.0), vec3(0.66, 0.6, 0.8), shadow * 0.62);
  return vec4(color, 1.0) * pixel.Color;
}
