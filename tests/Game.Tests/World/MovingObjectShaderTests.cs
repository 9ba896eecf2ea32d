/*
 * Renders small scenes and reads the middle pixel row of the screen, so that a shader effect
 * becomes an array of brightness values that can be compared. The rendering tests first take a
 * reference row, then change one thing (iris depth, ship position or the virtual texture switch)
 * and compare a second row with it within a tolerance. The test of copied characters draws
 * nothing: it runs frames and reads back the vector that the eye manager has written to each
 * material. The constructor's camera looks along +z from three units away, and tests move it or
 * attach it to a ship as needed.
 */
using Engine;
using Engine.Rendering;
using HalvornComponent.Rumtime;
using NimbraRenderer;
using PipelineTests;

namespace GameTests.World;

/// <summary>Tests shaders that depend on the movement of objects.</summary>
public sealed class MovingObjectShaderTests : PipelineTest
{
    /// <summary>
    /// Tests move, tag and reparent this camera freely, because xUnit creates a new instance of the
    /// class for each test.
    /// </summary>
    readonly Camera camera;

    public MovingObjectShaderTests()
    {
        camera = AddCamera(new(0f, 0f, -3f), default);
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, Color.white);
    }

    /// <summary>Renders a frame and returns the brightness of the pixels in its middle row.</summary>
    float[] RenderCenterRow()
    {
        RenderFrame();
        // Skipping Height / 2 full rows of Width pixels leads to the start of the middle row. The
        // green channel can stand for brightness because the test textures contain only black,
        // white and gray.
        return [.. PixelsOf(Device.Screen).Skip(Height / 2 * Width).Take(Width).Select(pixel => pixel.g)];
    }

    [Fact]
    public void IrisDepthShiftsPupilInSideView()
    {
        var eyeObject = new SceneObject("Eye");
        // A square of 2 by 2 units whose normals point along -z, towards the camera. The u
        // coordinate runs from 0 on the left to 1 on the right, so the texture's columns appear as
        // vertical stripes.
        eyeObject.AddComponent<MeshFilter>().sharedMesh = new()
        {
            vertices = [new(-1f, -1f, 0f), new(-1f, 1f, 0f), new(1f, 1f, 0f), new(1f, -1f, 0f)],
            normals = [Vector3.back, Vector3.back, Vector3.back, Vector3.back],
            tangents = [.. Enumerable.Repeat(new Vector4(1f, 0f, 0f, -1f), 4)],
            uv = [new(0f, 0f), new(0f, 1f), new(1f, 1f), new(1f, 0f)],
            triangles = [0, 1, 2, 0, 2, 3],
        };
        var texture = new Texture2D(64, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        // Texels 30 to 33 of 64 are black. They are centered on u = 32 / 64 = 0.5, which puts the
        // pupil at x = 0 in the middle of the square.
        texture.SetPixels([.. Enumerable.Range(0, 64).Select(i => i is >= 30 and < 34 ? Color.black : Color.white)]);
        var material = new Material(Shader.Find("Objects/Eye")!);
        material.SetTexture("_BaseMap", texture);
        eyeObject.AddComponent<MeshRenderer>().sharedMaterial = material;
        AddSun(0f, 0f);
        EyeManager eye = eyeObject.AddComponent<EyeManager>();
        (eye.mat, eye.AimEye_M, eye.Radius) = (material, new SceneObject("Aim").transform, 0.4f);
        eye.AimEye_M.forward = Vector3.back;

        // The pupil position without depth is the reference for the current camera position, so it
        // has to be measured again after the camera moves.
        int flatPupilX = FindPupilX(depth: 0f);
        // Seen from the front, depth must not move the pupil. Positions are whole pixels, so a
        // tolerance of 1.5 accepts a difference of one pixel.
        Assert.Equal(flatPupilX, FindPupilX(depth: 0.5f), 1.5);
        // From (2, 0, -2) the camera sees the eye at an angle of 45 degrees, where depth must
        // shift the pupil to the right by 5 to 40 pixels.
        camera.transform.position = new(2f, 0f, -2f);
        camera.transform.LookAt(default);
        flatPupilX = FindPupilX(depth: 0f);
        Assert.InRange(FindPupilX(depth: 0.5f), flatPupilX + 5, flatPupilX + 40);

        int FindPupilX(float depth)
        {
            eye.depth = depth;
            float[] row = RenderCenterRow();
            // The darkest group of three neighboring pixels marks the pupil, which is steadier
            // than a single pixel. The search covers only the middle half of the row, so that x -
            // 1 and x + 1 stay inside the array and the picture's edges are left out.
            return Enumerable.Range(Width / 4, Width / 2).MinBy(x => row[x - 1] + row[x] + row[x + 1]);
        }
    }

    [Fact]
    public void CopiesHaveSeparateEyeDirections()
    {
        var character = new SceneObject("Figure");
        Renderer eye = new SceneObject("Eye").AddComponent<MeshRenderer>();
        eye.transform.SetParent(character.transform);
        eye.sharedMaterial = new(Shader.Find("Objects/Eye")!) { name = "" };
        Renderer coat = new SceneObject("Coat").AddComponent<MeshRenderer>();
        coat.transform.SetParent(character.transform);
        Material coatMaterial = coat.sharedMaterial = new(Shader.Find("Objects/Lit")!);
        // The manager sits on the parent, while the material and the aim transform belong to the
        // child, so a copy has to end up with its own versions of both.
        EyeManager manager = character.AddComponent<EyeManager>();
        (manager.mat, manager.AimEye_M) = (eye.sharedMaterial, eye.transform);
        SceneObject second = Engine.Object.Instantiate(character);
        // One copy is made before the manager's first frame and one after it, so both a fresh and
        // an already running manager are duplicated.
        Frame.Run(0.0);
        SceneObject third = Engine.Object.Instantiate(character);
        second.transform.forward = Vector3.right;
        third.transform.forward = Vector3.left;
        Frame.Run(0.0);
        // The expected vectors are opposite to the characters' forward directions: the second one
        // faces right and yields left. If the copies shared a material, all three would return the
        // same vector.
        Assert.Equal([Vector3.back, Vector3.left, Vector3.right], new[] { character, second, third }.Select(EyeDirection));
        // The manager may only replace the eye's material; other renderers of the character must
        // keep the very same instance.
        Assert.Equal(coatMaterial, coat.sharedMaterial);

        static Vector3 EyeDirection(SceneObject character)
        {
            // The eye was parented before the coat, so its renderer is the first one found.
            // Rounding removes small errors of the rotation and permits an exact comparison.
            Vector3 facing = character.GetComponentInChildren<Renderer>()!.sharedMaterial!.GetVector("_fNormal");
            return new(MathF.Round(facing.x), MathF.Round(facing.y), MathF.Round(facing.z));
        }
    }

    [Fact]
    public void MovedTerrainLooksUnchanged()
    {
        Transform ship = new SceneObject("Ship").transform;
        SceneObject deck = AddBox(default, new(8f, 8f, 0.1f), Color.white);
        var texture = new Texture2D(4, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        texture.SetPixels([Color.black, Color.white, Color.gray, Color.white]);
        var material = new Material(Shader.Find("Objects/Ground")!);
        material.SetTexture("_LandMap", texture);
        material.SetVector("_LandArea", new(0.25f, 0f, 0f, 0f));
        deck.GetComponent<Renderer>()!.sharedMaterial = material;
        deck.transform.SetParent(ship);
        // The camera travels with the ship, so the deck keeps its place in the picture. Any
        // difference between the rows then comes from a pattern that depends on world positions.
        camera.transform.SetParent(ship);
        AddSun(0f, 0f);
        deck.AddComponent<MovableTerrainComponent>();
        float[] originalRow = RenderCenterRow();
        // Without visible contrast, the comparison below would also succeed for a uniformly
        // colored deck.
        Assert.True(originalRow.Max() > originalRow.Min() + 0.2f);
        ship.position = new(1.5f, 0f, 0f);
        Assert.Equal(originalRow, RenderCenterRow(), (a, b) => MathF.Abs(a - b) < 0.02f);
    }

    /// <summary>
    /// The tiles of the virtual texture are relative to the ship, which may be anywhere when they are rendered.
    /// </summary>
    [Fact]
    public void MovedVirtualTextureTerrainLooksUnchanged()
    {
        Transform ship = new SceneObject("Ship").transform;
        // The ship starts away from the origin, so that tiles are already rendered with an offset
        // in the first pass of the loop.
        ship.position = new(7f, 0f, -5f);
        SceneObject deck = AddBox(ship.position, new(8f, 0.1f, 8f), Color.white);
        deck.transform.SetParent(ship);
        var texture = new Texture2D(4, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        texture.SetPixels([Color.black, Color.white, Color.gray, Color.white]);
        var material = new Material(Shader.Find("Objects/Ground")!);
        material.SetTexture("_LandMap", texture);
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
        // The first pass checks the starting position. The second one moves the ship by 1.5 while
        // the tiles of the first pass already exist.
        foreach (float x in (float[])[0f, 1.5f])
        {
            ship.position += new Vector3(x, 0f, 0f);
            float[] row = RenderCenterRow();
            for (int i = 0; i < 20; i++)
            {
                // Tiles become ready over several frames, so each round waits for an update and
                // renders again; only the last row is used. A timeout of one minute fails the test
                // instead of blocking it.
                Assert.True(SpinWait.SpinUntil(() => tiles.RVTSystem.m_Updated, 60000));
                row = RenderCenterRow();
            }
            // The row is only meaningful if the virtual texture can really be displayed at this
            // point.
            Assert.True(tiles.RVTSystem.GetSpace(0).IsDisplayable);
            // The same view without the virtual texture serves as the reference. The switch is
            // static, so it is turned on again before the assertions and the next pass.
            NimbraAdditionalCameraData.RenderTerrainWithRVT = false;
            float[] blended = RenderCenterRow();
            NimbraAdditionalCameraData.RenderTerrainWithRVT = true;
            Assert.True(blended.Max() > blended.Min() + 0.2f);
            Assert.Equal(blended, row, (a, b) => MathF.Abs(a - b) < 0.05f);
        }
    }
}
