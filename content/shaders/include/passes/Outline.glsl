// The outline of figures that parts are cut out of: see Hull.glsl. Drawn behind them in a cut-in.
@pass Outline
@tag LightMode OutLine
@cull front
@include "Hull.glsl"
