// Clouds above the land, as a picture in two layers that drift over each other.

// The layers are smooth, so they need no smaller levels, which would cost time.
float Drifting(sampler2D picture, vec2 place, vec2 scales, vec2 drift)
{
    vec2 way = vec2(0.8, 0.6);
    return 0.5 * (textureLod(picture, place * scales.x + way * drift.x, 0.0).r
        + textureLod(picture, place.yx * scales.y - way * drift.y, 0.0).r);
}

// The share of the light that reaches a place. layers: the scales of the two layers and their drift; shade: the share of the land in the
// shadow, the darkness of the shadow and the softness of its edge.
float LeftByClouds(sampler2D map, vec2 place, vec4 layers, vec3 shade)
{
    float clouds = Drifting(map, place, layers.xy, layers.zw);
    float edge = 1.0 - shade.x;
    return 1.0 - shade.y * smoothstep(edge - 0.5 * shade.z, edge + 0.5 * shade.z, clouds);
}
