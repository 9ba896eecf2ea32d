using System.Runtime.CompilerServices;
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

/// <summary>
/// Compares what was drawn with the stored pictures in the folder Pictures beside the test. A picture that differs is
/// saved below out/pictures in the project's root, beside the reference, with the differences marked. When the new one is
/// right, accept it: run the tests once with ACCEPT_PICTURES=1, look at what has changed, and commit it.
/// </summary>
public static class Reference
{
    const int Tolerance = 6;

    static readonly string root = FindRoot();

    public static void Check(RenderTexture drawn, string name, [CallerFilePath] string test = "")
    {
        byte[] file = ScreenCapture.Picture(drawn);
        string reference = Path.Combine(Path.GetDirectoryName(test)!, "Pictures", name + ".png");
        if (Environment.GetEnvironmentVariable("ACCEPT_PICTURES") == "1")
        {
            Directory.CreateDirectory(Path.GetDirectoryName(reference)!);
            if (!File.Exists(reference) || Difference(file, File.ReadAllBytes(reference)) is not null)
                File.WriteAllBytes(reference, file);
            return;
        }
        string output = Path.Combine(root, "out/pictures");
        Directory.CreateDirectory(output);
        if (!File.Exists(reference))
        {
            File.WriteAllBytes(Path.Combine(output, name + ".png"), file);
            Assert.Fail($"there is no reference for {output}/{name}.png");
        }
        byte[] expected = File.ReadAllBytes(reference);
        if (Difference(file, expected) is not { } difference)
            return;
        File.WriteAllBytes(Path.Combine(output, name + ".png"), file);
        File.WriteAllBytes(Path.Combine(output, name + ".expected.png"), expected);
        File.WriteAllBytes(Path.Combine(output, name + ".difference.png"), difference);
        Assert.Fail($"the picture {output}/{name}.png differs from its reference");
    }

    /// <summary>Null when no channel of more than one texel in a thousand is off by more than the tolerance.</summary>
    static byte[]? Difference(byte[] file, byte[] expected)
    {
        PictureFile.Picture a = PictureFile.Decode(file)!;
        PictureFile.Picture b = PictureFile.Decode(expected)!;
        if ((a.Width, a.Height) != (b.Width, b.Height))
            return file;
        var marks = new byte[a.Texels.Length];
        int off = 0;
        for (int i = 0; i < marks.Length; i += 4)
        {
            int worst = 0;
            for (int c = 0; c < 4; c++)
                worst = Math.Max(worst, Math.Abs(a.Texels[i + c] - b.Texels[i + c]));
            if (worst > Tolerance)
                off++;
            marks[i] = (byte)Math.Min(worst * 8, 255);
            marks[i + 3] = 255;
        }
        return off * 1000 > a.Width * a.Height ? PictureFile.EncodePng(a.Width, a.Height, marks) : null;
    }

    static string FindRoot()
    {
        string? folder = AppContext.BaseDirectory;
        while (folder is not null && !File.Exists(Path.Combine(folder, "Client.slnx")))
            folder = Path.GetDirectoryName(folder);
        return folder ?? throw new DirectoryNotFoundException("these tests need the project around them");
    }
}
