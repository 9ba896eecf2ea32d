using Baking;
using Engine;
using NimbraRenderer.GlobalSDF;
using SampleScene;
using SampleScene.Cutins;
using SampleScene.Figures;
using SampleScene.Pictures;
using SampleScene.Places;
using SampleScene.Sounds;
using SampleScene.WideLand;

const string AssetsFolder = "Assets/Package/";

// Creates the sample scene and its assets: SampleScene OUTPUT
if (args is not [string folder])
{
    Console.Error.WriteLine("Usage: SampleScene OUTPUT");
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
var keptBricks = new KeptBricks(Path.Combine(folder, "../bricks"));
Solids.Join(world.Placing.Roots, WriteBricks);
keptBricks.Clear();
Write("sample/look.json", world.Look);
Write("sample/underwater.json", world.UnderWaterLook);
Write("ui/icons.texture", Icons.Sheet());
Write("ui/shade.texture", BoardPictures.Shade);
Write("views/digits.texture", Digits.Sheet);
foreach (Texture2D picture in Puffs.All)
    Write($"effects/{picture.name}.texture", picture);
foreach (Texture2D picture in BoardPictures.All)
    WriteFile($"ui/atlases/board/{picture.name}.png", picture.EncodeToPNG());
foreach (Texture2D picture in Postcards.All)
    Write($"ui/postcards/{picture.name}.texture", picture);
string sounds = Path.Combine(folder, "Assets/Content/Wwise/Sounds");
Noises.Write(sounds);
Magic.Write(sounds);
Music.Write(sounds + "/Music");
string films = Path.Combine(folder, AssetsFolder, "sample/films");
Directory.CreateDirectory(films);
Film.Write(films + "/Clock.mp4");
byte[] scene = StoredFile.WriteScene(world.Placing.Roots);
var market = new Market(world.Materials);
foreach (Mesh mesh in market.Stalls.Meshes)
    Write($"people/market/{mesh.name}.mesh", mesh);
Write("people/market/Stalls.json", market.Stalls.Roots[0]);
WriteFile("navigation/Sample.bytes", Walkable.Bake([.. world.Placing.Roots, .. market.Stalls.Roots]));
foreach (Mesh mesh in world.FarShore.Meshes)
    Write($"packages/lake/far/meshes/{mesh.name}.mesh", mesh);
WriteFile("packages/lake/far/scenes/FarShore.json", StoredFile.WriteScene(world.FarShore.Roots));

var people = new People(world.Materials);
foreach (AnimationClip clip in people.Clips)
    Write($"people/motions/{clip.name}.json", clip);
Write("people/Villager.json", people.Controller);
foreach (Mesh mesh in people.Meshes)
    Write($"people/meshes/{mesh.name}.mesh", mesh);
foreach (SceneObject person in people.All)
    Write($"people/{person.name}.json", person);
foreach (SceneObject garment in people.Clothes)
    Write($"people/clothes/{garment.name}.json", garment);
foreach (SceneObject person in people.Crowd)
    Write($"people/crowd/{person.name}.json", person);
string poses = Path.Combine(folder, "AnimationTexture");
Directory.CreateDirectory(poses);
File.WriteAllBytes($"{poses}/{CrowdFigure.Prototype}.bytes", AnimationBaker.Bake(people.All[0], people.ClipsOfCrowd));
Write("people/Ways.json", Ways.Make());
var byTheFire = new ByTheFire(world.Placing, world.Materials, people);
Write("cutins/meshes/Square.mesh", byTheFire.Square);
Write("cutins/ByTheFire.json", byTheFire.Template);
WriteWideLand(world.Placing, world.Materials);

// Write this file last: the build uses it as the sign that all files exist.
WriteFile("scenes/Sample.json", scene);
return 0;

void WriteWideLand(Placing village, Materials materials)
{
    const string Scene = $"scenes/{WideWorld.Name}.json";
    var land = new WideWorld(village, materials);
    Write("sample/wide/Map.texture", land.Map);
    Write("sample/wide/Land.json", land.Land);
    Write("sample/wide/Water.json", land.Water);
    Write("sample/wide/WaterFromBelow.json", land.WaterFromBelow);
    Write("sample/wide/Look.json", land.Look);
    Write("sample/wide/UnderWater.json", land.UnderWaterLook);
    foreach (Mesh mesh in land.Placing.Meshes)
        Write($"sample/wide/{mesh.name}.mesh", mesh);
    land.WriteTiles(new(folder, AssetsFolder + Scene));
    WriteFile(Scene, StoredFile.WriteScene(land.Placing.Roots));
}

void Write(string path, Engine.Object asset)
{
    WriteFile(path, StoredFile.Write(asset));
    // Register the path, by which other assets refer to this asset.
    AssetFormats.Written(AssetsFolder + path, asset);
}

GlobalSDFBrickAsset WriteBricks(Mesh mesh)
{
    string path = $"sample/bricks/{mesh.name}";
    var (asset, voxels) = keptBricks.Of(mesh, $"{AssetsFolder}{path}.bytes");
    WriteFile(path + ".json", asset);
    WriteFile(path + ".bytes", voxels);
    var written = new GlobalSDFBrickAsset();
    AssetFormats.Written($"{AssetsFolder}{path}.json", written);
    return written;
}

void WriteFile(string path, byte[] content)
{
    string full = Path.Combine(folder, AssetsFolder + path);
    Directory.CreateDirectory(Path.GetDirectoryName(full)!);
    File.WriteAllBytes(full, content);
}
