// Matrices between linear colors and cone responses (LMS), in which the white point is adjusted.
const mat3 LightToCones = mat3(0.390405, 0.0708416, 0.0231082, 0.549941, 0.963172, 0.128021, 0.00892632, 0.00135775, 0.936245);
const mat3 ConesToLight = mat3(2.85847, -0.210182, -0.041812, -1.62879, 1.1582, -0.118169, -0.024891, 0.000324281, 1.06867);
