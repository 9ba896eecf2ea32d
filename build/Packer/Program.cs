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
    Console.Error.WriteLine(e.Message);
    return 1;
}
