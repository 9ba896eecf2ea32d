/*
 * Runs frames on small scene components and checks the transforms or active states they leave
 * behind: a curling page, a switch between objects and decorations that are dropped onto terrain.
 * The last test calls the static editor functions in a scene without their scripts and expects
 * neutral results.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.World;

/// <summary>Tests small components of scenes.</summary>
public sealed class SceneComponentTests : EngineTest
{
    /// <summary>
    /// Only a corner that is positive in both x and y folds the page. A null angle means that the
    /// parts stay unrotated and the mask remains at the origin.
    /// </summary>
    [Theory]
    [InlineData(1f, 1f, -90f)]
    [InlineData(1f, 0f, null)]
    [InlineData(-1f, 1f, null)]
    public void PageCurlFollowsCorner(float x, float y, float? expectedAngle)
    {
        Transform root = new SceneObject("root").transform;
        root.position = new(10f, 0f, 0f);
        CurlEf page = new SceneObject("page").AddComponent<CurlEf>();
        (page.root, page._Front, page._Mask, page._GradOutter) = (root, CreatePart(), CreatePart(), CreatePart());
        page._Front.localPosition = new(x, y, 0f);
        Frame.Run(0.0);
        AssertNear(new(7.6f, -4.7f, 0f), page.transform.position);
        // The mask lies halfway between the corner (1, 1) and the page at (7.6, -4.7): (1 + 7.6) /
        // 2 = 4.3 and (1 - 4.7) / 2 = -1.85.
        AssertNear(expectedAngle is null ? Vector3.zero : new(8.6f / 2f, -3.7f / 2f, 0f), page._Mask!.position);
        Assert.Equal(expectedAngle ?? 0f, AngleOf(page._Front!), 0.01f);
        // The mask turns by half the angle of the front, here -45 degrees.
        Assert.Equal((expectedAngle ?? 0f) / 2f, AngleOf(page._Mask), 0.01f);
        Assert.Equal(expectedAngle is null ? 0f : 45f, AngleOf(page._GradOutter!), 0.01f);
        root.eulerAngles = new(0f, 0f, 30f);
        Frame.Run(0.0);
        // The root's rotation is added to the gradient's angle, 45 + 30 = 75, but only while the
        // page is folded.
        Assert.Equal(expectedAngle is null ? 0f : 75f, AngleOf(page._GradOutter!), 0.01f);

        static Transform CreatePart() => new SceneObject("part").transform;
        // Euler angles are reported from 0 to 360, so 270 is converted to -90 to match the signed
        // expectations.
        static float AngleOf(Transform part) => part.eulerAngles.z is > 180f and var z ? z - 360f : part.eulerAngles.z;
    }

    [Fact]
    public void SwitchActivatesOnlySelectedObjectOnce()
    {
        Switch selector = new SceneObject("switch").AddComponent<Switch>();
        selector.m_Objs = [.. Enumerable.Range(0, 4).Select(i => new SceneObject($"{i}"))];
        ActivationCounter counter = selector.m_Objs[2].AddComponent<ActivationCounter>();
        selector.m_Enable = Switch.Test.Three;
        // Several frames are needed to show that the selected object is not switched off and on
        // again each time, which would raise the counter above 1.
        for (int i = 0; i < 3; i++)
            Frame.Run(0.0);
        Assert.Equal([false, false, true, false], selector.m_Objs.Select(sceneObject => sceneObject.activeSelf));
        Assert.Equal(1, counter.EnableCount);
    }

    [Fact]
    public void DecorationIsPlacedOnTerrain()
    {
        var ground = new SceneObject("ground") { layer = LayerMask.NameToLayer("Terrain") };
        ground.transform.position = new(0f, 30f, 0f);
        ground.AddComponent<BoxCollider>().size = new(10f, 2f, 10f);
        // The roof hangs above the ground but is not on the terrain layer, so it must not catch
        // the stone.
        var roof = new SceneObject("roof");
        roof.transform.position = new(0f, 50f, 0f);
        roof.AddComponent<BoxCollider>().size = new(10f, 2f, 10f);
        Transform stone = new SceneObject("stone").AddComponent<SandboxPerformComp>().transform;
        Transform distantStone = new SceneObject("far").AddComponent<SandboxPerformComp>().transform;
        stone.position = new(1f, -7f, 2f);
        distantStone.position = new(50f, 9f, 0f);
        Frame.Run(0.0);
        // The ground's top is at 30 + 2 / 2 = 31. The stone starts below it at -7, so it has to be
        // lifted, not just dropped.
        AssertNear(new(1f, 31f, 2f), stone.position);
        // At x = 50 there is no ground, because the box only reaches from -5 to 5, and the
        // position must stay as it was.
        AssertNear(new(50f, 9f, 0f), distantStone.position);
    }

    [Fact]
    public void EditorToolsDoNothingWithoutScripts()
    {
        SceneEditorManager.SetEdge(1, 2);
        Assert.Null(SceneEditorManager.CreateRoadPointRoot());
        Assert.Equal(0, SceneEditorManager.AddRoadPointNoSetEdge(Vector3.one, 5));
        Assert.Equal(Vector3.zero, SceneEditorManager.GetMousePositionToWorld(100f, 200f));
    }

    sealed class ActivationCounter : Component
    {
        internal int EnableCount { get; private set; }

        public override void OnEnable() => EnableCount++;
    }
}
