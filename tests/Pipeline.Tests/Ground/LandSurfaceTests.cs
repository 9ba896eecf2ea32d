using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace PipelineTests.Ground;

/// <summary>The mesh of a land whose heights are as rough as can be: no two neighbours have the same.</summary>
public sealed class LandSurfaceTests : PipelineTest
{
    const int Chunk = 32;
    const int Chunks = 16;
    const int Border = VirtualTextureConfig.VirtualHeightmapBorderSize;
    const float Top = 12f;

    /// <summary>One colour from all sides.</summary>
    const string Plain = """
        @include "ObjectShader.glsl"
        @include "LandShape.glsl"
        #ifdef VERTEX
        vec3 MovedVertex(vec3 position) { return LandCorner(position.xz, InstanceValues()); }
        #else
        void CutOut(Point p) { }
        #endif
        @pass Forward
        @tag LightMode UniversalForward
        @cull off
        @include "passes/Points.glsl"
        @fragment
        out vec4 color;
        void main() { color = vec4(0.0, 1.0, 0.0, 1.0); }
        """;

    readonly Camera camera;
    readonly OpenWorldRVT land;
    readonly LandSurface surface;
    readonly RenderTexture picture;
    int frame;

    public LandSurfaceTests()
    {
        camera = AddCamera(new(250f, 90f, 250f), default);
        camera.sceneObject.tag = "MainCamera";
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = new(1f, 0f, 1f);
        camera.targetTexture = picture = new(256, 192, 24, GraphicsFormat.R8G8B8A8_UNorm);
        var data = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        data.renderPostProcessing = false;
        land = new SceneObject("Land").AddComponent<OpenWorldRVT>();
        land.m_EnableRVT = false;
        (land.m_MapChunkSize, land.m_MapSizeInChunks) = (new(Chunk, Top), new(Chunks, Chunks));
        data.m_RVTVolume = land;
        surface = land.sceneObject.AddComponent<LandSurface>();
        (surface.m_CellSize, surface.m_FinestReach) = (1f, 32f);
        surface.m_Material = MaterialOf(Plain);
        MakeHeights();
    }

    [Fact]
    public void HasNoCracks()
    {
        for (int i = 0; i < 40; i++)
        {
            camera.transform.position = new(256f + 3.37f * i, 14f + i, 256f - 1.71f * i);
            camera.transform.rotation = Quaternion.Euler(90f - i % 5 * 8f, 31f * i, 0f);
            Draw();
            Color[] pixels = Read();
            int holes = pixels.Count(static pixel => pixel.r > 0.01f);
            Assert.True(holes == 0, $"{holes} pixels show what lies below the land in picture {i}");
        }
    }

    /// <summary>Pages of all levels, without files and worker.</summary>
    void MakeHeights()
    {
        VirtualTextureSystem system = land.RVTSystem;
        system.PackedVTOriginUniform = new(0f, 0f, 1f / (Chunk * Chunks), 1f / (Chunk * Chunks));
        RVTPararms settings = new()
        {
            terrainTileSize = Chunk,
            tileSize = Chunk,
            borderSize = Border,
            pageTableSize = Chunks,
            tilesPerSide = 20,
            maxMipLevel = 3,
            heightRange = new(Top, 0f),
            contentType = VirtualTextureContent.WorldHeight,
        };
        system.CreateVirtualTexture(settings, HeightsOf, null);
        system.m_EnableRVT = true;
        var wanted = new RVTRequest?[Chunks * Chunks + 1];
        for (int i = 0; i < Chunks * Chunks; i++)
            wanted[i] = new() { vAddress = RVTRequest.Address(i % Chunks, i / Chunks) };
        do
        {
            system.SetRequestData(0, wanted);
            system.Update(++frame);
            Draw();
        } while (!system.GetSpace(0).IsComplete);
    }

    static HeightData HeightsOf(int x, int z, int level)
    {
        const int Side = Chunk + 2 * Border;
        var heights = new byte[2 * Side * Side];
        for (int i = 0; i < Side * Side; i++)
        {
            int column = (x >> level) * Chunk + i % Side - Border << level;
            int row = (z >> level) * Chunk + i / Side - Border << level;
            heights[2 * i + 1] = (byte)(HashCode.Combine(column, row, 5) >> 7);
        }
        HeightData data = new(Side);
        data.UpdateData(x, z, level, heights);
        return data;
    }

    void Draw() => RenderFrame();

    Color[] Read()
    {
        Texture2D copy = new(picture.width, picture.height, GraphicsFormat.R8G8B8A8_UNorm);
        RenderTexture.active = picture;
        copy.ReadPixels(new(0f, 0f, picture.width, picture.height));
        RenderTexture.active = null;
        if (Environment.GetEnvironmentVariable("LAND_PICTURES") is { } folder)
            File.WriteAllBytes($"{folder}/{frame++:000}.png", copy.EncodeToPNG());
        return copy.GetPixels();
    }
}
