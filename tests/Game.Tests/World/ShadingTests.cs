/*
 * Renders small scenes and compares pixels or material values to check that the shading of eyes
 * and ground follows the objects it belongs to. The constructor places one camera in front of the
 * origin, and Row reduces a rendered frame to its middle row, so that pictures that vary from left
 * to right can be compared as arrays. The ground tests also demand contrast in the row, because a
 * plain surface would look the same after any move. The test with several figures reads the
 * shader's vector from their materials instead of pixels.
 */
using Engine;
using Engine.Rendering;
using HalvornComponent.Rumtime;
using NimbraRenderer;
using PipelineTests;

namespace GameTests.World;

/// <summary>Tests shaders that depend on the movement of objects.</summary>
public sealed class ShadingTests : PipelineTest
{
    readonly Camera camera;

    public ShadingTests()
    {
        // The white background keeps pixels beside the eye from being taken for the dark pupil.
        camera = AddCamera(new(0f, 0f, -3f), default);
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, Color.white);
    }

    /// <summary>Renders a frame and returns the brightness of the pixels in its middle row.</summary>
    float[] Row()
    {
        RenderFrame();
        // The pictures contain only greys, so one channel is enough to represent the brightness.
        return [.. PixelsOf(Device.Screen).Skip(Height / 2 * Width).Take(Width).Select(pixel => pixel.g)];
    }

    [Fact]
    public void TheIrisLiesWithinTheEye()
    {
        var ball = new SceneObject("Eye");
        ball.AddComponent<MeshFilter>().sharedMesh = new()
        {
            vertices = [new(-1f, -1f, 0f), new(-1f, 1f, 0f), new(1f, 1f, 0f), new(1f, -1f, 0f)],
            normals = [Vector3.back, Vector3.back, Vector3.back, Vector3.back],
            tangents = [.. Enumerable.Repeat(new Vector4(1f, 0f, 0f, -1f), 4)],
            uv = [new(0f, 0f), new(0f, 1f), new(1f, 1f), new(1f, 0f)],
            triangles = [0, 1, 2, 0, 2, 3],
        };
        var picture = new Texture2D(64, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        // Texels 30 to 33 are the middle 4 of 64, so the pupil lies at the centre of the quad when
        // nothing shifts it.
        picture.SetPixels([.. Enumerable.Range(0, 64).Select(i => i is >= 30 and < 34 ? Color.black : Color.white)]);
        var material = new Material(Shader.Find("Objects/Eye")!);
        material.SetTexture("_BaseMap", picture);
        ball.AddComponent<MeshRenderer>().sharedMaterial = material;
        AddSun(0f, 0f);
        EyeManager eye = ball.AddComponent<EyeManager>();
        (eye.mat, eye.AimEye_M, eye.Radius) = (material, new SceneObject("Aim").transform, 0.4f);
        // The eye looks towards the camera, in the direction of the quad's normals.
        eye.AimEye_M.forward = Vector3.back;

        int flat = Pupil(depth: 0f);
        // Seen straight on, depth must not shift the pupil. Columns are whole numbers, so 1.5
        // allows a difference of one pixel.
        Assert.Equal(flat, Pupil(depth: 0.5f), 1.5);
        camera.transform.position = new(2f, 0f, -2f);
        camera.transform.LookAt(default);
        // The new view changes the row by itself, so the reference without depth has to be
        // measured again.
        flat = Pupil(depth: 0f);
        // The camera now stands to the right of the eye, from where a point behind the surface
        // appears further to the right.
        Assert.InRange(Pupil(depth: 0.5f), flat + 5, flat + 40);

        // Returns the column whose sum with its two neighbours is the darkest, so that a single
        // odd pixel matters less. Only the middle half is searched, which also keeps x - 1 and x +
        // 1 within the row.
        int Pupil(float depth)
        {
            eye.depth = depth;
            float[] row = Row();
            return Enumerable.Range(Width / 4, Width / 2).MinBy(x => row[x - 1] + row[x] + row[x + 1]);
        }
    }

    [Fact]
    public void EachOfTwoFiguresLooksWhereItsOwnEyesDo()
    {
        var figure = new SceneObject("Figure");
        Renderer eye = new SceneObject("Eye").AddComponent<MeshRenderer>();
        eye.transform.SetParent(figure.transform);
        eye.sharedMaterial = new(Shader.Find("Objects/Eye")!) { name = "" };
        Renderer coat = new SceneObject("Coat").AddComponent<MeshRenderer>();
        coat.transform.SetParent(figure.transform);
        Material cloth = coat.sharedMaterial = new(Shader.Find("Objects/Lit")!);
        EyeManager manager = figure.AddComponent<EyeManager>();
        (manager.mat, manager.AimEye_M) = (eye.sharedMaterial, eye.transform);
        // This copy is made before the first frame and the third figure after it, so managers are
        // copied both before and after they have run.
        SceneObject second = Engine.Object.Instantiate(figure);
        Frame.Run(0.0);
        SceneObject third = Engine.Object.Instantiate(figure);
        second.transform.forward = Vector3.right;
        third.transform.forward = Vector3.left;
        Frame.Run(0.0);
        // The vector is opposite to the forward direction: the second figure faces right and has
        // left. If the figures shared one material, all three values would be equal.
        Assert.Equal([Vector3.back, Vector3.left, Vector3.right], new[] { figure, second, third }.Select(Facing));
        // The coat does not use the manager's material, so its own must not be replaced.
        Assert.Equal(cloth, coat.sharedMaterial);

        static Vector3 Facing(SceneObject figure)
        {
            // The eye was attached before the coat, so the first renderer found is the eye's.
            // Rounding removes the small errors of the rotation.
            Vector3 facing = figure.GetComponentInChildren<Renderer>()!.sharedMaterial!.GetVector("_fNormal");
            return new(MathF.Round(facing.x), MathF.Round(facing.y), MathF.Round(facing.z));
        }
    }

    [Fact]
    public void GroundThatIsMovedStaysTheSame()
    {
        Transform ship = new SceneObject("Ship").transform;
        SceneObject deck = AddBox(default, new(8f, 8f, 0.1f), Color.white);
        var picture = new Texture2D(4, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        // No shift by less than all four texels maps this pattern onto itself: after a shift by
        // two, grey would be where black was.
        picture.SetPixels([Color.black, Color.white, Color.gray, Color.white]);
        var material = new Material(Shader.Find("Objects/Ground")!);
        material.SetTexture("_LandMap", picture);
        material.SetVector("_LandArea", new(0.25f, 0f, 0f, 0f));
        deck.GetComponent<Renderer>()!.sharedMaterial = material;
        deck.transform.SetParent(ship);
        // The camera travels with the ship, so the picture can only change if the shading depends
        // on the position in the world.
        camera.transform.SetParent(ship);
        AddSun(0f, 0f);
        deck.AddComponent<MovableTerrainComponent>();
        float[] before = Row();
        // Without contrast, the comparison after the move would prove nothing.
        Assert.True(before.Max() > before.Min() + 0.2f);
        ship.position = new(1.5f, 0f, 0f);
        Assert.Equal(before, Row(), (a, b) => MathF.Abs(a - b) < 0.02f);
    }

    /// <summary>
    /// The tiles of the virtual texture are relative to the ship, which may be anywhere when they are rendered.
    /// </summary>
    [Fact]
    public void GroundFromTilesStaysTheSameToo()
    {
        Transform ship = new SceneObject("Ship").transform;
        // Away from the origin, positions relative to the ship differ from those in the world even
        // before it moves.
        ship.position = new(7f, 0f, -5f);
        SceneObject deck = AddBox(ship.position, new(8f, 0.1f, 8f), Color.white);
        deck.transform.SetParent(ship);
        var picture = new Texture2D(4, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        picture.SetPixels([Color.black, Color.white, Color.gray, Color.white]);
        var material = new Material(Shader.Find("Objects/Ground")!);
        material.SetTexture("_LandMap", picture);
        material.SetVector("_LandArea", new(0.125f, 0.5f, 0f, 0f));
        deck.GetComponent<Renderer>()!.sharedMaterial = material;
        DetailSceneRVT tiles = new SceneObject("RVTVolume-").AddComponent<DetailSceneRVT>();
        tiles.m_Terrain = deck;
        tiles.ExtractTerrainSizeInfo();
        deck.AddComponent<MovableTerrainComponent>();
        camera.transform.SetParent(ship);
        camera.transform.SetPositionAndRotation(ship.position + new Vector3(0f, 6f, 0f), Quaternion.Euler(90f, 0f, 0f));
        camera.sceneObject.tag = "MainCamera";
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddSun(90f, 0f);
        // The first pass leaves the ship where it is. The second moves it when tiles already
        // exist, and these must still fit.
        foreach (float x in (float[])[0f, 1.5f])
        {
            ship.position += new Vector3(x, 0f, 0f);
            float[] row = Row();
            for (int i = 0; i < 20; i++)
            {
                // The tiles need several frames. If an update does not finish, the test fails
                // after 60 seconds instead of hanging.
                Assert.True(SpinWait.SpinUntil(() => tiles.RVTSystem.m_Updated, 60000));
                row = Row();
            }
            // Ground drawn without tiles would also pass the comparison below, so the use of the
            // tiles is checked separately.
            Assert.True(tiles.RVTSystem.GetSpace(0).IsShown);
            // Turning the flag off gives a reference row without tiles. The flag is static and has
            // to be on again for the next pass.
            NimbraAdditionalCameraData.RenderTerrainWithRVT = false;
            float[] blended = Row();
            NimbraAdditionalCameraData.RenderTerrainWithRVT = true;
            Assert.True(blended.Max() > blended.Min() + 0.2f);
            Assert.Equal(blended, row, (a, b) => MathF.Abs(a - b) < 0.05f);
        }
    }
}
