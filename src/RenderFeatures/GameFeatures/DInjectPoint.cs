namespace NimbraRenderer;

/// <summary>Where in a camera's frame the game's own passes run, in the same row of numbers as <see cref="InjectPoint"/>.</summary>
public enum DInjectPoint
{
    RenderBlitDepth = 3,
    RenderSceneSetting = 4,
    RenderSceneDaytime = 5,
    RenderSceneWeather = 6,
    RenderGlobalShaderParameters = 7,
    RenderDissolve = 550,
    RenderAnimationInstance = 650,
    RenderFog = 651,
    RenderCopyColor = 850,
    RenderCopyDepth = 860,
    RenderCutinEffect = 870,
    RenderWeatherDetail = 900,
    RenderWeatherWorld = 901,
    RenderGlobalWeather = 902,
    RenderAfterGlobalWeather = 952,
    RenderCutin = 1980,
    RenderDistortionMask = 1990,
    RenderFogOfWar = 2010,
    RenderDistortionCombine = 2070,
    RenderIrisBlur = 2090,
    RenderOutlineEffect = 2100,
    RenderUIBlur = 9001,
    RenderGaussianBlur = 9002,
    RenderRadialBlurMask = 9003,
    RenderRadialBlur = 9004,
    RenderDualKawaseBlur = 9005,
}
