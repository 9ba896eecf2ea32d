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
    public Color ambientSky = SceneLighting.DefaultSky;
    public Color ambientEquator = SceneLighting.DefaultEquator;
    public Color ambientGround = SceneLighting.DefaultGround;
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
