uniform vec4 _VTOriginUniform; // the corner of the ground (x, z), and 1 / its size
