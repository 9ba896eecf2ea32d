// Returns a dither value from 0 to 1 that differs strongly between neighboring pixels. In other stages than the fragment stage
// it returns 0.5.
float Dither()
{
#ifdef FRAGMENT
    return fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
#else
    return 0.5;
#endif
}
