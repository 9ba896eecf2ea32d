uniform vec4 _VTOriginUniform; // the corner of the terrain (x, z), and 1 / its size
