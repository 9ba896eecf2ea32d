using Engine;
using SampleScene;

const string AssetsFolder = "Assets/Package/";

// Makes the sample scene and its assets: SampleScene CONTENT-FOLDER
if (args is not [string folder])
{
    Console.Error.WriteLine("SampleScene needs the content folder to write to.");
    return 2;
}
MainThread.Claim();
var world = new SampleWorld();
foreach (Texture2D texture in world.Materials.Textures)
    Write($"sample/textures/{texture.name}.texture", texture);
foreach (Material material in world.Materials.All)
    Write($"sample/materials/{material.name}.json", material);
foreach (Mesh mesh in world.Placing.Meshes)
    Write($"sample/meshes/{mesh.name}.mesh", mesh);
Write("sample/look.json", world.Look);
WriteFile("scenes/Sample.json", StoredFile.WriteScene(world.Placing.Roots));
foreach (Mesh mesh in world.FarShore.Meshes)
    Write($"packages/lake/far/meshes/{mesh.name}.mesh", mesh);
WriteFile("packages/lake/far/scenes/FarShore.json", StoredFile.WriteScene(world.FarShore.Roots));
return 0;

void Write(string path, Engine.Object asset)
{
    WriteFile(path, StoredFile.Write(asset));
    // Others refer to it there.
    AssetFormats.Written(AssetsFolder + path, asset);
}

void WriteFile(string path, byte[] content)
{
    string full = Path.Combine(folder, AssetsFolder + path);
    Directory.CreateDirectory(Path.GetDirectoryName(full)!);
    File.WriteAllBytes(full, content);
}
