using Engine.Rendering;

namespace Engine;

/// <summary>
/// Gives a stored scene its sky and the light that comes from all around: when the component begins to run it writes them
/// to <see cref="SceneLighting"/>.
/// </summary>
[ScriptApi]
public sealed class SceneLook : Component
{
    public Light? sun;
    public Material? skybox;
    public Color ambientSky = new(0.212f, 0.227f, 0.259f);
    public Color ambientEquator = new(0.114f, 0.125f, 0.133f);
    public Color ambientGround = new(0.047f, 0.043f, 0.035f);
    public float reflectionIntensity = 1f;

    public override void OnEnable()
    {
        SceneLighting.sun = sun;
        SceneLighting.skybox = skybox;
        SceneLighting.ambientLight = ambientSky;
        SceneLighting.ambientEquatorColor = ambientEquator;
        SceneLighting.ambientGroundColor = ambientGround;
        SceneLighting.reflectionIntensity = reflectionIntensity;
    }
}
