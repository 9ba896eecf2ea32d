namespace EngineTests.Rendering;

/// <summary>Shaders that several drawing tests begin with.</summary>
public static class TestShaders
{
    const string Begin = """
        #include "Camera.glsl"
        #include "Object.glsl"
        @property color _BaseColor = 1 1 1 1
        @property texture2D _BaseMap = white

        """;

    /// <summary>A mesh in one colour times a texture. Tests put more of their own before "@vertex".</summary>
    public const string Plain =
        Begin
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

    /// <summary>In the colours of the vertices.</summary>
    public static string Painted { get; } =
        Plain
            .Replace("out vec2 uv;", "out vec4 tint;")
            .Replace("uv = inUV0.xy;", "tint = inColor;")
            .Replace("in vec2 uv;", "in vec4 tint;")
            .Replace("texture(_BaseMap, uv)", "tint");

    /// <summary>The plain shader with more directives or GLSL in its pass.</summary>
    public static string With(string more) => Plain.Replace("@vertex", more + "\n@vertex");

    /// <summary>Draws the whole target by vertex numbers alone, with the given fragment shader.</summary>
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
