/*
 * Compiles small shaders from source text and checks their errors, keyword variants, program cache
 * and material properties. Most tests pass directives and GLSL code to CreateMaterial, then either
 * draw with the material and read a pixel or request programs from the first pass with GetProgram.
 * Some tests change static state, namely the cache directories, the folding of switches and the
 * global keywords, and have to reset it for the tests that follow. Files and directories needed by
 * a test exist until the end of its method.
 */
using Engine;
using Engine.Rendering;
using Tests;
using static EngineTests.Rendering.TestShaders;

namespace EngineTests.Rendering;

public class ShaderTests : DrawingTest
{
    [Theory]
    [InlineData("void main()\n{\n    color = vec4(wrong);\n}", "Test.shader(21): ")]
    [InlineData("#include \"Faulty.glsl\"\nvoid main() { color = vec4(much()); }", "shaders/include/Faulty.glsl(2): ")]
    [InlineData("#include \"Nameless.glsl\"\nvoid main() { color = vec4(1); }", "shaders/include/Nameless.glsl(1): ")]
    public void ShaderErrorLogsLocationAndDrawsMagenta(string fragment, string location)
    {
        using var files = new TestFiles
        {
            { "shaders/include/Faulty.glsl", "// a comment\nfloat much() { return nothing; }" },
            { "shaders/include/Nameless.glsl", "(float x) { return x; }" },
        };
        // Replace needs the exact text of the default fragment function. If that text changes in
        // TestShaders, nothing is replaced, the shader compiles and the test fails for lack of an
        // error.
        Material material = CreateMaterial(
            WithDirectives("").Replace("void main() { color = texture(_BaseMap, uv) * _BaseColor; }", fragment)
        );
        RenderTexture canvas = CreateCanvas(8);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawMesh(Shapes.Quad, Matrix4x4.identity, material);
        });
        Assert.Contains(location, TakeProblem());
        Assert.Equal(Color.magenta, PixelOf(canvas, 4, 4));
        // Checked after the draw, because it is the failed compilation that makes the shader
        // unsupported.
        Assert.False(material.shader.isSupported);
    }

    [Theory]
    [InlineData("@blend One\n", "Blending needs \"off\", two factors")]
    [InlineData("@cull sideways\n", "Unknown state \"sideways\"")]
    [InlineData("@nonsense\n", "Unknown directive")]
    [InlineData("#include \"Missing.glsl\"\n", "The file \"Missing.glsl\" does not exist")]
    [InlineData("@include \"Ring.glsl\"\n", "\"shaders/include/Ring.glsl\" includes itself")]
    public void DirectiveErrorLogsLocationAndDrawsMagenta(string directive, string error)
    {
        // Ring.glsl includes itself, which would never end if it were not detected. Missing.glsl
        // is deliberately not among the files.
        using var files = new TestFiles { { "shaders/include/Ring.glsl", "@include \"Ring.glsl\"" } };
        Material material = CreateMaterial(WithDirectives(directive));
        RenderTexture canvas = CreateCanvas(8);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawMesh(Shapes.Quad, Matrix4x4.identity, material);
        });
        // The message must begin with a file and line such as "x.shader(3): ". The expected text
        // is escaped because it contains characters with a meaning in patterns, such as the dot in
        // "Missing.glsl".
        Assert.Matches(@"\.(shader|glsl)\(\d+\): .*" + System.Text.RegularExpressions.Regex.Escape(error), TakeProblem());
        Assert.Equal(Color.magenta, PixelOf(canvas, 4, 4));
    }

    /// <summary>
    /// With software rendering, as in all tests, switches are compiled into the programs as constants. The test covers both
    /// modes.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void KeywordsAndSwitchesChangeShaderOutput(bool foldsSwitches)
    {
        bool previousValue = KeywordList.FoldsSwitches;
        // The mode matters while the material is created, so the static value is put back right
        // after that and the draws below run with the previous one.
        KeywordList.FoldsSwitches = foldsSwitches;
        Material material = CreateMaterial(
            "@keywords RED UNUSED\n@switches GREEN BLUE\n"
                + Full(
                    """
                    void main()
                    {
                        color = vec4(0, GREEN, BLUE, 1);
                    #ifdef RED
                        color.r = 1;
                    #endif
                    }
                    """
                )
        );
        KeywordList.FoldsSwitches = previousValue;
        RenderTexture canvas = CreateCanvas(4);
        // With all keywords off, the color is (0, 0, 0, 1).
        Assert.Equal(Color.black, Draw());
        material.EnableKeyword("RED");
        // Keywords of the material and global ones act together: RED sets the red channel through
        // #ifdef and GREEN counts as 1 in the vector, which gives (1, 1, 0). UNUSED does not occur
        // in the code and changes nothing.
        Shader.EnableKeyword("GREEN");
        Shader.EnableKeyword("UNUSED");
        Assert.Equal(new Color(1f, 1f, 0f), Draw());
        Shader.DisableKeyword("GREEN");
        // This time the switch is set on the material and not globally, so both ways are covered
        // for switches. RED is off again, which leaves (0, 0, 1).
        material.EnableKeyword("BLUE");
        material.DisableKeyword("RED");
        Assert.Equal(Color.blue, Draw());
        Shader.DisableKeyword("UNUSED");
        material.ClearKeywords();
        Assert.Equal(Color.black, Draw());

        Color Draw()
        {
            Fill(canvas, material);
            return PixelOf(canvas, 1, 1);
        }
    }

    /// <summary>
    /// A program is compiled when it is first used, which takes time. Keywords that do not affect the code must therefore not
    /// create variants.
    /// </summary>
    [Theory]
    [InlineData(false, "float Shown() { return 1; }\nfloat Other() { if (true) { }\n#ifdef ON\n#endif\nreturn 0; }")]
    [InlineData(false, "float Shown() { return 1; }\n#ifdef ON\nfloat Other() { return Shown(); }\n#endif")]
    [InlineData(false, "#ifdef ON\nuniform float other;\n#endif\nfloat Shown() { return 1; }")]
    [InlineData(
        true,
        "#ifdef ON\nuniform float size, other;\n#else\nuniform float other;\n#endif\nfloat Shown() { return other; }"
    )]
    [InlineData(true, "float Other()\n{\n#ifdef ON\n#endif\nreturn 0;\n}\nfloat Shown() { return Other(); }")]
    [InlineData(
        true,
        "#define SHOWN() \\\nOther()\nfloat Other()\n{\n#ifdef ON\n#endif\nreturn 0;\n}\nfloat Shown() { return SHOWN(); }"
    )]
    [InlineData(
        true,
        "#define CALL(name) name##er()\nfloat Other()\n{\n#ifdef ON\n#endif\nreturn 0;\n}\nfloat Shown() { return CALL(Oth); }"
    )]
    [InlineData(true, "#ifdef ON\n#define SHOWN 1\n#else\n#define SHOWN 0\n#endif\nfloat Shown() { return SHOWN; }")]
    [InlineData(true, "#ifdef ON\nfloat Shown() { return 1; }\n#else\nfloat Shown() { return 0; }\n#endif")]
    public void OnlyUsedKeywordsCreateVariants(bool isUsed, string functions)
    {
        // The color depends on Shown, so code that it reaches counts as used. In the first case
        // the #ifdef is inside Other, which is not called, and one program is enough. Where Shown
        // calls Other, directly or through a macro, even an empty #ifdef has to produce two.
        Material material = CreateMaterial("@keywords ON\n" + functions + "\n" + Full("void main() { color = vec4(Shown()); }"));
        ShaderPass pass = material.shader.Passes[0];
        // Argument 0 requests the program without keywords, 1 the one with ON. Getting the same
        // program twice means that no variant was created.
        Assert.Equal(isUsed, pass.GetProgram(0) != pass.GetProgram(1));
    }

    [Fact]
    public void UsedVariantsAreCachedAndCompiledAtLoad()
    {
        using var directory = new TempDirectory();
        // This directory stands for programs of a different driver. Setting the cache directory
        // must delete it, as the first assertion checks.
        string oldDirectory = Directory.CreateDirectory(directory["another driver"]).FullName;
        ProgramCache.SetDirectory(directory.Path);
        ShaderVariants.SetDirectory(directory.Path);
        try
        {
            Assert.False(Directory.Exists(oldDirectory));
            // The random number makes the source new in every run, so the program cannot come from
            // an earlier compilation. The empty #ifdef is enough for RED to count as used.
            string source =
                "@keywords RED\n"
                + Full(
                    $"void main()\n{{\n#ifdef RED\n#endif\ncolor = vec4({System.Random.Shared.NextDouble():F9}, 1, 0, 1);\n}}"
                );
            CreateMaterial(source).shader.Passes[0].GetProgram(0);
            string variants = directory["variants"];
            // After the first line, each entry has a number, the shader and the pass, followed by
            // the keywords if there are any. This one was written by the GetProgram call above.
            Assert.Equal(["1", "1|Test|Full"], File.ReadLines(variants));
            string[] files = Directory.GetFiles(ProgramCache.CacheDirectory!);

            // Setting the directory again acts like a new start that reads the recorded variants.
            ShaderVariants.SetDirectory(directory.Path);
            foreach (string file in files)
                File.Delete(file);
            // No program is requested here. The deleted files can only come back, under the same
            // names, if loading the shader compiles the recorded variant.
            CreateMaterial(source);
            Assert.Equal(files, Directory.GetFiles(ProgramCache.CacheDirectory!));

            // Damaged cache files are ignored.
            foreach (string file in files)
                File.WriteAllText(file, new string('x', 1000));
            RenderTexture canvas = CreateCanvas(4);
            Fill(canvas, CreateMaterial(source));
            // The green channel is 1 in the source, so this value shows that the program was
            // compiled again despite the unreadable files.
            Assert.Equal(1f, PixelOf(canvas, 1, 1).g);

            // Variants that have not been used for a long time are no longer compiled at load time; variants in use are kept.
            for (int run = 3; run < 20; run++)
            {
                // Each round acts as another start and uses only the variant with RED. The one
                // without keywords was last used before the loop, so after 17 rounds it must be
                // gone from the list.
                ShaderVariants.SetDirectory(directory.Path);
                CreateMaterial(source).shader.Passes[0].GetProgram(1);
            }
            // Skips the first line and cuts each entry after its first separator, so "1|Test|Full"
            // becomes "Test|Full". The numbers do not matter here, and repeated entries count
            // once.
            Assert.Equal(
                ["Test|Full|RED"],
                File.ReadLines(variants).Skip(1).Select(line => line[(line.IndexOf('|') + 1)..]).Distinct()
            );
        }
        finally
        {
            // Both directories are reset before the temporary directory is disposed, which happens
            // when the method ends.
            ProgramCache.SetDirectory(null);
            ShaderVariants.SetDirectory(null);
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void CachedProgramIsDeletedAfterIncompleteFrame(bool isFrameComplete)
    {
        using var directory = new TempDirectory();
        ProgramCache.SetDirectory(directory.Path);
        try
        {
            string source = Full($"void main() {{ color = vec4({System.Random.Shared.NextDouble():F9}); }}");
            // The first round compiles the program and stores it, so the second can load it from
            // the cache.
            for (int i = 0; i < 2; i++)
                CreateMaterial(source).shader.Passes[0].GetProgram(0);
            if (isFrameComplete)
                ProgramLoadLog.EndFrame();
            // Clearing the directory and setting it again acts like a restart. If the frame was
            // not ended before, the programs loaded in it are no longer kept, and the cache must
            // be empty.
            ProgramCache.SetDirectory(null);
            ProgramCache.SetDirectory(directory.Path);
            Assert.Equal(isFrameComplete, Directory.GetFiles(ProgramCache.CacheDirectory!).Length > 0);
        }
        finally
        {
            ProgramCache.SetDirectory(null);
        }
    }

    [Fact]
    public void MaterialKeepsUndeclaredProperties()
    {
        // The values come from the directives: "Transparent" becomes queue 3000, and the color 1 0
        // 0 1 is red.
        Material material = CreateMaterial(
            "@property float _Size = 2\n@property texture2D _BaseMap = white\n@property color _BaseColor = 1 0 0 1\n@queue Transparent\n@tag Kind Glass\n"
                + Full("void main() { color = vec4(1); }")
        );
        Assert.Equal(
            (2f, Color.red, 3000, "Glass", ""),
            (material.GetFloat("_Size"), material.color, material.renderQueue, material.GetTag("Kind"), material.GetTag("Other"))
        );
        Assert.True(material.HasFloat("_Size") && material.HasColor("_BaseColor") && material.HasTexture("_BaseMap"));
        // The type counts as well: _Size exists, but as a number and not as a texture.
        Assert.False(material.HasProperty("_Other") || material.HasTexture("_Size"));
        // Neither _Other nor the keyword KEPT is declared by the shader, yet the material must
        // store both and pass them on to copies.
        material.SetInt("_Other", 5);
        material.renderQueue = 2450;
        material.EnableKeyword("KEPT");
        var copy = new Material(material);
        // Changed after copying, so the value 5 in the copy shows that the two materials do not
        // share their properties.
        material.SetInt("_Other", 6);
        Assert.Equal((5, 2450, true), (copy.GetInt("_Other"), copy.renderQueue, copy.IsKeywordEnabled("KEPT")));
        // FindPass returns the index of the pass, or -1 if there is none with that name.
        Assert.Equal((0, -1), (copy.FindPass("Full"), copy.FindPass("Empty")));
        // Copying the properties resets the values that the source material does not override.
        copy.SetFloat("_Size", 4f);
        // The source never set _Size, so the 4 in the copy gives way to the declared default 2,
        // while _Other takes the current value 6.
        copy.CopyPropertiesFromMaterial(material);
        Assert.Equal((2f, 6), (copy.GetFloat("_Size"), copy.GetInt("_Other")));
    }
}
