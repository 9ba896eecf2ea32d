/*
 * Provides the reference time for the cube scene, using the positions, heights and colors of
 * MovingCubes. Measure opens a window, loads a small lit shader, and prepares one mesh, the
 * materials and a matrix per cube. MovingCubes.Measure then runs the frame callback, which updates
 * the heights and issues the draws. InitWindow must precede the loading calls, because they need
 * its OpenGL context.
 */
using System.Numerics;
using Raylib_cs;
using static Raylib_cs.Raylib;

namespace Benchmarks.Rendering;

/// <summary>Draws the cubes with raylib, as in its examples, with a DrawMesh call for each cube.</summary>
static class RaylibCubes
{
    const string VertexShader = """
        #version 330
        in vec3 vertexPosition; in vec2 vertexTexCoord; in vec3 vertexNormal;
        uniform mat4 matModel; uniform mat4 mvp;
        out vec2 uv; out vec3 normal;
        void main()
        {
            uv = vertexTexCoord;
            normal = mat3(matModel) * vertexNormal;
            gl_Position = mvp * vec4(vertexPosition, 1);
        }
        """;
    const string FragmentShader = """
        #version 330
        in vec2 uv; in vec3 normal; out vec4 colour;
        uniform sampler2D texture0; uniform vec4 colDiffuse; uniform vec3 light;
        void main()
        {
            colour = vec4(texture(texture0, uv).rgb * colDiffuse.rgb * (0.3 + 0.7 * max(dot(normalize(normal), light), 0)), 1);
        }
        """;

    public static unsafe double Measure(int cubeCount)
    {
        // This keeps raylib's information messages out of the standard output, which the parent
        // process searches for the result.
        SetTraceLogLevel(TraceLogLevel.Warning);
        InitWindow(64, 64, "cubes");
        Shader shader = LoadShaderFromMemory(VertexShader, FragmentShader);
        // DrawMesh uploads its matrices to the locations stored in this table. Locs is a native
        // pointer, hence the unsafe method.
        shader.Locs[(int)ShaderLocationIndex.MatrixMvp] = GetShaderLocation(shader, "mvp");
        shader.Locs[(int)ShaderLocationIndex.MatrixModel] = GetShaderLocation(shader, "matModel");
        var light = Vector3.Normalize(new(0.4f, 1f, 0.6f));
        // A uniform keeps its value in the shader program, so setting it once is enough. The
        // vector is normalized because the shader uses its dot product with the normal as the
        // brightness.
        SetShaderValue(shader, GetShaderLocation(shader, "light"), light, ShaderUniformDataType.Vec3);
        Mesh mesh = GenMeshCube(1, 1, 1);
        var materials = new Material[MovingCubes.Materials];
        for (int i = 0; i < materials.Length; i++)
        {
            var (r, g, b) = MovingCubes.GetColor(i);
            materials[i] = LoadMaterialDefault();
            materials[i].Shader = shader;
            // The color is stored in a texture of its own for each material, so a change of
            // material also changes the texture.
            materials[i].Maps[(int)MaterialMapIndex.Albedo].Texture = LoadTextureFromImage(
                GenImageColor(4, 4, new(r, g, b, (byte)255))
            );
        }
        var matrices = new Matrix4x4[cubeCount];
        for (int i = 0; i < cubeCount; i++)
        {
            var (x, z, angle) = MovingCubes.GetPosition(i);
            // System.Numerics keeps the translation in the fourth row, while raylib expects it in
            // the fourth column, so the matrix is transposed. The y translation is then M24, which
            // the frame callback overwrites without rebuilding the rotation.
            matrices[i] = Matrix4x4.Transpose(Matrix4x4.CreateRotationY(angle) * Matrix4x4.CreateTranslation(x, 0f, z));
        }
        var camera = new Camera3D(new(0f, 45f, 75f), new(0f, 0f, 5f), Vector3.UnitY, 45f, CameraProjection.Perspective);
        return MovingCubes.Measure(
            frame =>
            {
                BeginDrawing();
                ClearBackground(new(30, 30, 40, 255));
                BeginMode3D(camera);
                for (int i = 0; i < cubeCount; i++)
                {
                    matrices[i].M24 = MovingCubes.GetHeight(i, frame);
                    // As in the engine's scene, cubes of one material are consecutive: with 5,000
                    // cubes, indices 0 to 499 use material 0.
                    DrawMesh(mesh, materials[i * materials.Length / cubeCount], matrices[i]);
                }
                EndMode3D();
            },
            EndDrawing
        );
    }
}
