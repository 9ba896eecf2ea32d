// Clouds above the land: a texture that is sampled as two layers with different offsets.

// Returns the cloud density. It uses mip level 0 because the layers are smooth and mipmapping would cost time.
float CloudDensity(sampler2D map, vec2 position, vec2 scales, vec2 offsets)
{
    vec2 direction = vec2(0.8, 0.6);
    return 0.5 * (textureLod(map, position * scales.x + direction * offsets.x, 0.0).r
        + textureLod(map, position.yx * scales.y - direction * offsets.y, 0.0).r);
}

// Returns the fraction of sunlight that passes the clouds. layers: the scales and the offsets of the two layers. shade: the
// fraction of the land in shadow, and the darkness and softness of the shadow.
float CloudTransmittance(sampler2D map, vec2 position, vec4 layers, vec3 shade)
{
    float clouds = CloudDensity(map, position, layers.xy, layers.zw);
    float edge = 1.0 - shade.x;
    return 1.0 - shade.y * smoothstep(edge - 0.5 * shade.z, edge + 0.5 * shade.z, clouds);
}
