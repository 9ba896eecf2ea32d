namespace EngineTests.Rendering;

/// <summary>Shader sources that drawing tests share.</summary>
public static class TestShaders
{
    const string Header = """
        #include "Camera.glsl"
        #include "Object.glsl"
        @property color _BaseColor = 1 1 1 1
        @property texture2D _BaseMap = white

        """;

    /// <summary>A shader that multiplies a color with a texture. Tests insert directives before "@vertex".</summary>
    public const string Textured =
        Header
        + """
            @pass Main
            @cull off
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
            """;

    /// <summary>A shader that uses the vertex colors instead of a texture.</summary>
    public static string VertexColored { get; } =
        Textured
            .Replace("out vec2 uv;", "out vec4 tint;")
            .Replace("uv = inUV0.xy;", "tint = inColor;")
            .Replace("in vec2 uv;", "in vec4 tint;")
            .Replace("texture(_BaseMap, uv)", "tint");

    /// <summary>Returns the source of <see cref="Textured"/> with additional directives or GLSL code in its pass.</summary>
    public static string WithDirectives(string directives) => Textured.Replace("@vertex", directives + "\n@vertex");

    /// <summary>
    /// Returns the source of a shader that covers the whole target with a triangle. It needs no vertex buffer: the positions are
    /// calculated from the vertex index.
    /// </summary>
    public static string Full(string fragment) =>
        $$"""
            @pass Full
            @depth off
            @vertex
            out vec2 uv;
            void main()
            {
                uv = vec2(gl_VertexID == 2, gl_VertexID == 1) * 2;
                gl_Position = vec4(uv * 2 - 1, 0, 1);
            }
            @fragment
            in vec2 uv;
            out vec4 color;
            {{fragment}}
            """;
}
