namespace NimbraRenderer;

/// <summary>
/// Specifies when a pass runs within a camera's frame, in ascending order. Features can use any other number between these
/// values. Passes with the same number run in the order in which they were added.
/// </summary>
public enum InjectPoint
{
    RenderTAAPrepare = 0,
    RenderRuntimeVirtualTexture = 1,
    RenderPrepare = 2,
    RenderShadowCache = 49,
    RenderShadow = 50,
    RenderTransShadow = 51,
    RenderAdditionalShadowCache = 52,
    RenderAdditionalShadow = 53,
    RenderTransparentShadowColor = 54,
    RenderColorGrading = 100,
    RenderComputeLightGrid = 150,
    RenderDepthOnly = 200,
    RenderSkyAtmosphereLUTs = 250,
    RenderSkyAtmosphereSkylightCapture = 260,
    RenderVolumetricFog = 270,
    RenderGbuffer = 400,
    RenderSSAO = 410,
    GlobalSDFGenerate = 411,
    RenderCopyDeferDepth = 450,
    RenderDLighting = 500,
    RenderHZBT = 510,
    RenderSSRT = 515,
    RenderSSGIT = 520,
    RenderFowardOpaque = 600,
    RenderSkyBox = 700,
    RenderLightShaftOcclusion = 705,
    RenderSkyAtmosphere = 710,
    RenderCopyForwardDepth = 730,
    RenderFeatureForwardDecal = 740,
    RenderGTAO = 750,
    RenderCopyColor = 760,
    RenderExponentialHeightFog = 770,
    RenderSSPR = 780,
    RenderFowardTransparent = 800,
    HZBBuild = 950,
    RenderSSR = 1000,
    RenderMotionVector = 1998,
    RenderDLSS = 1999,
    RenderPostEffect = 2000,
    RenderFinalBlit = 9900,
    RenderUpSampleBuffer = 9950,
    RenderFSR = 10000,
    RenderDrawUIObject = 10050,
}

/// <summary>The inject points of post effects, on the same scale as <see cref="InjectPoint"/>.</summary>
public enum PostEffectInjectPoint
{
    RenderPostEffect = 2000,
    RenderTAA = 2001,
    RenderSMAA = 2002,
    RenderDepthOfField = 2008,
    RenderGaussianBlur = 2010,
    RenderLightShaftBloom = 2100,
    RenderBloom = 2500,
    DualKawaseBloom = 2500,
    RenderLensFlares = 2700,
    RenderCombineLut = 8000,
    RenderUberCombine = 9000,
}

/// <summary>The inject points of the game's own passes, on the same scale as <see cref="InjectPoint"/>.</summary>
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
