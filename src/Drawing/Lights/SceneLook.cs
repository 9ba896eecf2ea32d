using Engine.Rendering;

namespace Engine;

/// <summary>
/// Gives a stored scene its sky and the light that comes from all around: when the component begins to run it writes them
/// to <see cref="SceneLighting"/>. Where several scenes are loaded the last one has the word, and when that goes the one before it.
/// </summary>
[ScriptApi]
public sealed class SceneLook : Component
{
    static readonly List<SceneLook> running = [];

    /// <summary>What a scene looks like that says nothing about it.</summary>
    static readonly SceneLook plain = new();

    public Light? sun;
    public Material? skybox;
    public Color ambientSky = SceneLighting.DefaultSky;
    public Color ambientEquator = SceneLighting.DefaultEquator;
    public Color ambientGround = SceneLighting.DefaultGround;
    public float reflectionIntensity = 1f;

    public override void OnEnable()
    {
        running.Add(this);
        Apply();
    }

    public override void OnDisable()
    {
        bool isShown = running[^1] == this;
        running.Remove(this);
        if (isShown && running.Count > 0)
            running[^1].Apply();
        // The next scene may have no look of its own. One that is only switched off leaves its light to what stays there.
        else if (isShown && !this.Exists())
            plain.Apply();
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
