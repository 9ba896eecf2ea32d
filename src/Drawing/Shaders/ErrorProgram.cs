using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// The program that replaces faulty shaders and draws in magenta. It does not depend on content files, so it contains its own
/// declaration of <see cref="ObjectData"/>.
/// </summary>
static class ErrorProgram
{
    const string Vertex = """
        #version 450 core
        #extension GL_ARB_shader_draw_parameters : require
        layout(location = 0) in vec3 position;
        struct ObjectData { mat4 objectToWorld; uvec4 lights; vec4 lightmap; uint previous; };
        layout(std430) readonly buffer Objects { ObjectData objects[]; };
        layout(std430) readonly buffer Instances { uint instances[]; };
        uniform mat4 _ViewProjectionMatrix;
        void main()
        {
            mat4 m = objects[instances[gl_BaseInstanceARB + gl_InstanceID]].objectToWorld;
            gl_Position = _ViewProjectionMatrix * (m * vec4(position, 1));
        }
        """;
    const string Fragment = """
        #version 450 core
        layout(location = 0) out vec4 color;
        void main() { color = vec4(1, 0, 1, 1); }
        """;

    public static GpuProgram Instance =>
        field ??=
            new ProgramCompiler(
                "The shader for faulty shaders",
                [],
                (ShaderType.VertexShader, Vertex, new()),
                (ShaderType.FragmentShader, Fragment, new())
            ).Finish() ?? throw new InvalidOperationException("The graphics driver cannot compile shaders.");
}
