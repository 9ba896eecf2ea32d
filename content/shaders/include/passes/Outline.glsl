// The outline of characters in cut-ins, drawn behind them: see Hull.glsl.
@pass Outline
@tag LightMode OutLine
@cull front
@include "Hull.glsl"
