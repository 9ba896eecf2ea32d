// A fine pattern: each pixel has a number from 0 to 1 that is far from those of its neighbours. Only fragments have pixels.
float Pattern()
{
#ifdef FRAGMENT
    return fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
#else
    return 0.5;
#endif
}
