using Engine.Rendering;

namespace Engine;

/// <summary>
/// The sky and ambient light of a stored scene. The component applies its settings to <see cref="SceneLighting"/> when it is
/// enabled. If several scenes are loaded, the last one determines the settings; when it is unloaded, the previous one does.
/// </summary>
[ScriptApi]
public sealed class SceneLook : Component
{
    static readonly List<SceneLook> enabledInstances = [];

    static readonly SceneLook defaults = new();

    public Light? sun;
    public Material? skybox;
    public Color ambientSky = SceneLighting.DefaultSky;
    public Color ambientEquator = SceneLighting.DefaultEquator;
    public Color ambientGround = SceneLighting.DefaultGround;
    public float reflectionIntensity = 1f;

    public override void OnEnable()
    {
        enabledInstances.Add(this);
        Apply();
    }

    public override void OnDisable()
    {
        bool isApplied = enabledInstances[^1] == this;
        enabledInstances.Remove(this);
        if (isApplied && enabledInstances.Count > 0)
            enabledInstances[^1].Apply();
        // After a scene is unloaded, restore the defaults, because the next scene may have no settings. If the component is only
        // disabled, keep its settings for the remaining scene.
        else if (isApplied && !this.Exists())
            defaults.Apply();
    }

    void Apply()
    {
        SceneLighting.sun = sun;
        SceneLighting.skybox = skybox;
        SceneLighting.ambientLight = ambientSky;
        SceneLighting.ambientEquatorColor = ambientEquator;
        SceneLighting.ambientGroundColor = ambientGround;
        SceneLighting.reflectionIntensity = reflectionIntensity;
    }
}
