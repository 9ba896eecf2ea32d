using System.Runtime.CompilerServices;
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

/// <summary>
/// Compares rendered images with the reference images in the directory Pictures next to the test's source file. If an image
/// differs, it is saved in out/pictures in the project's root, together with the reference and an image of the differences. To
/// accept changed images, run the tests once with ACCEPT_PICTURES=1, check the changes and commit them.
/// </summary>
public static class Reference
{
    const int Tolerance = 6;

    static readonly string root = FindRoot();

    public static void Check(RenderTexture image, string name, [CallerFilePath] string test = "")
    {
        byte[] file = ScreenCapture.EncodePng(image);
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
            Assert.Fail($"The image {output}/{name}.png has no reference image: {reference} is missing.");
        }
        byte[] expected = File.ReadAllBytes(reference);
        if (Difference(file, expected) is not { } difference)
            return;
        File.WriteAllBytes(Path.Combine(output, name + ".png"), file);
        File.WriteAllBytes(Path.Combine(output, name + ".expected.png"), expected);
        File.WriteAllBytes(Path.Combine(output, name + ".difference.png"), difference);
        Assert.Fail($"The image {output}/{name}.png differs from its reference image {reference}.");
    }

    /// <summary>
    /// Returns an image of the differences, or null if at most 0.1 % of the texels differ by more than the tolerance in any
    /// channel. If the sizes differ, returns the first image.
    /// </summary>
    static byte[]? Difference(byte[] file, byte[] expected)
    {
        ImageFile.Image a = ImageFile.Decode(file)!;
        ImageFile.Image b = ImageFile.Decode(expected)!;
        if ((a.Width, a.Height) != (b.Width, b.Height))
            return file;
        var differences = new byte[a.Texels.Length];
        int differingTexels = 0;
        for (int i = 0; i < differences.Length; i += 4)
        {
            int maxDifference = 0;
            for (int c = 0; c < 4; c++)
                maxDifference = Math.Max(maxDifference, Math.Abs(a.Texels[i + c] - b.Texels[i + c]));
            if (maxDifference > Tolerance)
                differingTexels++;
            differences[i] = (byte)Math.Min(maxDifference * 8, 255);
            differences[i + 3] = 255;
        }
        return differingTexels * 1000 > a.Width * a.Height ? ImageFile.EncodePng(a.Width, a.Height, differences) : null;
    }

    static string FindRoot()
    {
        string? directory = AppContext.BaseDirectory;
        while (directory is not null && !File.Exists(Path.Combine(directory, "Client.slnx")))
            directory = Path.GetDirectoryName(directory);
        return directory
            ?? throw new DirectoryNotFoundException(
                $"Cannot find Client.slnx in any directory above {AppContext.BaseDirectory}."
            );
    }
}
