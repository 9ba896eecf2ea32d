using Engine;
using Packer;

// Packs content for the client: Packer OUTPUT CONTENT...
if (args is not [string output, .. { Length: > 0 } directories] || !directories.All(Directory.Exists))
{
    Console.Error.WriteLine("Usage: Packer OUTPUT CONTENT... (existing content directories)");
    return 2;
}
MainThread.Claim();
try
{
    ContentPacker.Pack(Path.GetFullPath(output), directories);
    return 0;
}
catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidDataException)
{
    // Quiet builds only show the lines of a program that start with "error:".
    Console.Error.WriteLine("error: " + e.Message.ReplaceLineEndings("\nerror: "));
    return 1;
}
