using Ambrix.AssetBundles;
using Engine;
using GameTests.Animation;
using VoskEngine;

namespace GameTests.Effects;

/// <summary>The base class for tests with packed effect templates.</summary>
public abstract class EffectTest : CharacterTest
{
    protected const string Spark = "effects/spark/effect.json";
    protected const string Fire = "effects/fire/effect.json";
    protected const string Fading = "effects/fading/effect.json";
    protected const string Beam = "effects/beam/effect.json";

    readonly PackedAssets assets = new(
        Template(Spark, """{"Engine.ParticleSystem":{"main":{"loop":false,"duration":0.5,"lifetime":[0.25,0.25]}}}"""),
        Template(Fire, """{"Engine.ParticleSystem":{}}"""),
        Template(
            Fading,
            """{"Engine.ParticleSystem":{"main":{"lifetime":[1000,1000]}}},{"VoskEngine.EffectStopParams":{"delayTime":0.2}},{"Engine.MeshRenderer":{}}"""
        ),
        Template(Beam, """{"Engine.LineRenderer":{}}""")
    );

    protected static EffectManager Effects => EffectManager.GetInstance();

    public override void Dispose()
    {
        Engine.MainThread.Claim();
        base.Dispose();
        assets.Dispose();
    }

    protected static void RunUntil(Func<bool> condition) => PackedAssets.RunUntil(condition);

    /// <summary>Waits until all loads are complete and their callbacks have run.</summary>
    protected static void WaitForLoads()
    {
        RunUntil(() => Array.TrueForAll(AssetSystem.GetAllProvider(), static load => load.IsDone));
        Frame.Run(0.0);
        Frame.Run(0.0);
    }

    /// <summary>Returns the number of effects that use a template. If it is 0, the template can be unloaded.</summary>
    protected static int ReferenceCount(string effect) => AssetSystem.TryGetProvider("Assets/Package/" + effect)?.RefCount ?? 0;

    /// <summary>Gets the number of effect copies in all scenes.</summary>
    protected static int EffectCount =>
        SceneObject.FindComponents<Transform>(true).Count(transform => transform.name.EndsWith("(Clone)"));

    static (string, string) Template(string path, string components) =>
        ("Assets/Package/" + path, $$"""{"name":"Effect","components":[{{components}}]}""");
}
