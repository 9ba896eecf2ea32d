using Engine;
using Tables;

// Creates the lookup textures of effects: dotnet run --project build/Tables -- content/pipeline/tables. They are stored with
// the content, because they change only with this tool.
if (args is not [string directory])
{
    Console.Error.WriteLine("Usage: Tables OUTPUT");
    return 2;
}
MainThread.Claim();
Directory.CreateDirectory(directory);
Write("BlueNoise", BlueNoise.CreateTexture());
Write("SmaaArea", SmaaTables.CreateAreaTexture());
Write("SmaaSearch", SmaaTables.CreateSearchTexture());
Write("Bokeh", Bokeh.CreateTexture());
Write("Reflectance", Reflectance.CreateTexture());
Write("Scrambled", SobolSequences.CreateTexture());
Write("Clouds", Clouds.CreateTexture());
File.WriteAllBytes(Path.Combine(directory, "SkySphere.mesh"), StoredFile.Write(SkySphere.CreateMesh()));
return 0;

void Write(string name, Texture2D texture) =>
    File.WriteAllBytes(Path.Combine(directory, name + ".texture"), StoredFile.Write(texture));
