/*
 * Checks which terrain scenes are loaded around the camera and how a moving deck passes its
 * position to its material. The test class registers itself as an asset resolver and answers scene
 * names that start with SW002_ with a tiny scene held in memory, so sections can be loaded without
 * asset files. The loading test then runs frames until the sorted names of the loaded scenes match
 * the expected block of nine.
 */
using System.Text;
using Engine;
using EngineTests;

namespace GameTests.World;

using Object = Engine.Object;

/// <summary>Tests terrain that is loaded, unloaded and moved.</summary>
public sealed class MovingTerrainTests : EngineTest, IAssetResolver
{
    public MovingTerrainTests() => Resources.AddResolver(this);

    /// <summary>
    /// The resolver stays registered while the base class cleans up. It must be removed afterwards,
    /// because the list of resolvers is static and would outlive this test.
    /// </summary>
    public override void Dispose()
    {
        base.Dispose();
        Resources.RemoveResolver(this);
    }

    Object? IAssetResolver.Resolve(string path, Type type) => null;

    SceneFile? IAssetResolver.FindScene(string name) =>
        name.StartsWith("SW002_") ? new(name, Encoding.UTF8.GetBytes("""{"objects":[{"name":"ground"}]}""")) : null;

    /// <summary>
    /// Unnamed scenes are left out, and sorting makes the result independent of the order in which
    /// scenes finish loading.
    /// </summary>
    static string[] LoadedSceneNames() =>
        [
            .. Enumerable
                .Range(0, SceneManager.sceneCount)
                .Select(i => SceneManager.GetSceneAt(i).name)
                .Where(name => name != "")
                .Order(),
        ];

    /// <summary>
    /// The remainder and the quotient of i by 3 each run from 0 to 2, which gives offsets from -1
    /// to 1. For the center (-4, 2), i = 5 yields SW002_-3_2.
    /// </summary>
    static string[] ExpectedSceneNames(int x, int y) =>
        [.. Enumerable.Range(0, 9).Select(i => $"SW002_{x + i % 3 - 1}_{y + i / 3 - 1}").Order()];

    [Fact]
    public void TerrainIsLoadedAroundCameraTarget()
    {
        Transform cameraTransform = new SceneObject("eye") { tag = "MainCamera" }
            .AddComponent<Camera>()
            .transform;
        cameraTransform.SetPositionAndRotation(new(10f, 600f, 0f), Quaternion.Euler(90f, 0f, 0f));
        TerrainTest test = new SceneObject("test").AddComponent<TerrainTest>();
        RunFramesUntil(() => LoadedSceneNames().SequenceEqual(ExpectedSceneNames(0, 0)));
        // The camera crosses the border of a section, and then moves far away before any scene can be loaded.
        cameraTransform.position = new(100f, 600f, 0f);
        // A single frame lets the terrain react to the first move, but not finish loading. The
        // final comparison therefore also fails if a scene of the abandoned position remains.
        Frame.Run(0.0);
        cameraTransform.position = new(-500f, 600f, 260f);
        RunFramesUntil(() => LoadedSceneNames().SequenceEqual(ExpectedSceneNames(-4, 2)));
        // No terrain is in view.
        cameraTransform.forward = Vector3.up;
        Frame.Run(0.0);
        // A camera that looks at the sky has no target on the ground, so the last section must be
        // kept.
        Assert.Equal(new(-4, 2), test.curIdx);
    }

    [Fact]
    public void MovedTerrainReceivesItsOffset()
    {
        Transform ship = new SceneObject("ship").transform;
        ship.position = new(3f, 0f, 0f);
        var deck = new SceneObject("deck");
        deck.transform.SetParent(ship, false);
        var sharedMaterial = new Material(Shader.Find("Copy")!);
        MeshRenderer renderer = deck.AddComponent<MeshRenderer>();
        renderer.sharedMaterial = sharedMaterial;
        deck.AddComponent<MovableTerrainComponent>();
        Frame.Run(0.0);
        // Moving the ship after the first frame shows that the offset is updated and not just
        // captured once at x = 3.
        ship.position = new(8f, 0f, 0f);
        Frame.Run(0.0);
        Assert.Equal(1f, renderer.sharedMaterial.GetFloat("_EnableRelativeCoord"));
        // The deck has no offset from its parent, so the first three components equal the ship's
        // position.
        Assert.Equal(new Vector4(8f, 0f, 0f, 1f), renderer.sharedMaterial.GetVector("_RelativeOriginal"));
        // The offset belongs to one deck, so it must not be written to the material that other
        // renderers may share.
        Assert.False(sharedMaterial.HasProperty("_RelativeOriginal"));
    }
}
