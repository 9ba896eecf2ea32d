/*
 * Draws one textured quad with a shader written in the test and compares the picture with the
 * reference "TexturedQuad". The test builds material, texture and mesh, records the draw through
 * Run of the base class, and then hands the canvas to Reference.Check.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class DrawTests : DrawingTest
{
    [Fact]
    public void DrawsAMeshWithMaterialAndTexture()
    {
        var material = MaterialOf(
            """
            @property color _BaseColor = 1 1 1 1
            @property texture2D _BaseMap = white
            #include "Camera.glsl"
            #include "Object.glsl"
            @pass Main
            @vertex
            #include "Vertex.glsl"
            out vec2 uv;
            void main()
            {
                uv = inUV0.xy;
                gl_Position = _ViewProjectionMatrix * ObjectToWorld() * vec4(inPosition, 1);
            }
            @fragment
            in vec2 uv;
            out vec4 color;
            void main() { color = texture(_BaseMap, uv) * _BaseColor; }
            """
        );
        // Point filtering keeps the four texels as blocks with hard edges, so no blended colors
        // get into the picture.
        var checker = new Texture2D(2, 2, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        checker.SetPixels([Color.white, Color.red, Color.green, Color.blue]);
        checker.Apply();
        material.mainTexture = checker;
        var quad = new Mesh
        {
            vertices = [new(-1f, -1f, 0f), new(-1f, 1f, 0f), new(1f, 1f, 0f), new(1f, -1f, 0f)],
            uv = [new(0f, 0f), new(0f, 1f), new(1f, 1f), new(1f, 0f)],
            triangles = [0, 1, 2, 0, 2, 3],
        };
        var canvas = Canvas();
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
            // View and projection are identity, so the scaled corners are clip coordinates: -0.5
            // to 0.5 covers pixels 16 to 48 of the 64 and leaves a black border.
            commands.DrawMesh(quad, Matrix4x4.Scale(new(0.5f, 0.5f, 1f)), material);
        });
        Reference.Check(canvas, "TexturedQuad");
    }
}
