using Engine;
using Tables;

// Makes the textures in which effects look things up: dotnet run --project build/Tables -- content/pipeline/tables
// They are stored with the content, since they change only with this tool.
if (args is not [string folder])
{
    Console.Error.WriteLine("Tables needs the folder to write to.");
    return 2;
}
MainThread.Claim();
Directory.CreateDirectory(folder);
Write("BlueNoise", BlueNoise.Make());
Write("SmaaArea", SmaaTables.MakeArea());
Write("SmaaSearch", SmaaTables.MakeSearch());
Write("Bokeh", Bokeh.Make());
Write("Reflectance", Reflectance.Make());
Write("Scrambled", Scrambled.Make());
Write("Clouds", Clouds.Make());
File.WriteAllBytes(Path.Combine(folder, "SkySphere.mesh"), StoredFile.Write(SkySphere.Make()));
return 0;

void Write(string name, Texture2D texture) =>
    File.WriteAllBytes(Path.Combine(folder, name + ".texture"), StoredFile.Write(texture));
