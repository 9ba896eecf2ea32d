using Packer;

// Packs the assets of a content folder into a store with its manifest: Packer CONTENT OUTPUT
if (args.Length != 2 || !Directory.Exists(args[0]))
{
    Console.Error.WriteLine("Packer needs the content folder and the folder to write to.");
    return 2;
}
try
{
    ContentPacker.Pack(args[0], Path.GetFullPath(args[1]));
    return 0;
}
catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidDataException)
{
    Console.Error.WriteLine(e.Message);
    return 1;
}
