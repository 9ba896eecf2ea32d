using Engine;
using Packer;

// Packs content for the client: Packer OUTPUT CONTENT...
if (args is not [string output, .. { Length: > 0 } folders] || !folders.All(Directory.Exists))
{
    Console.Error.WriteLine("Packer needs the folder to write to and the content folders.");
    return 2;
}
MainThread.Claim();
try
{
    ContentPacker.Pack(Path.GetFullPath(output), folders);
    return 0;
}
catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidDataException)
{
    // A build shows no other lines of a program when it is to be quiet.
    Console.Error.WriteLine("error: " + e.Message.ReplaceLineEndings("\nerror: "));
    return 1;
}
