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
foreach (Mesh mesh in world.Scene.Meshes)
    Write($"sample/meshes/{mesh.name}.mesh", mesh);
var keptBricks = new BrickCache(Path.Combine(folder, "../bricks"));
DistanceFieldObjects.AddComponents(world.Scene.Roots, WriteBricks);
keptBricks.DeleteUnused();
Write("sample/look.json", world.Profile);
Write("sample/underwater.json", world.UnderwaterProfile);
Write("ui/icons.texture", TextIcons.CreateSheet());
Write("ui/shade.texture", NoticeBoardImages.TitleShadow);
Write("views/digits.texture", SegmentDigits.Sheet);
foreach (Texture2D picture in ParticleSheets.All)
    Write($"effects/{picture.name}.texture", picture);
foreach (Texture2D picture in NoticeBoardImages.All)
    WriteFile($"ui/atlases/board/{picture.name}.png", picture.EncodeToPNG());
foreach (Texture2D picture in Postcards.All)
    Write($"ui/postcards/{picture.name}.texture", picture);
string sounds = Path.Combine(folder, "Assets/Content/Wwise/Sounds");
AmbientSounds.Write(sounds);
SpellSounds.Write(sounds);
Music.Write(sounds + "/Music");
string films = Path.Combine(folder, AssetsFolder, "sample/films");
Directory.CreateDirectory(films);
ClockVideo.Write(films + "/Clock.mp4");
byte[] scene = StoredFile.WriteScene(world.Scene.Roots);
var market = new Market(world.Materials);
foreach (Mesh mesh in market.Stalls.Meshes)
    Write($"people/market/{mesh.name}.mesh", mesh);
Write("people/market/Stalls.json", market.Stalls.Roots[0]);
WriteFile("navigation/Sample.bytes", VillageNavigation.Bake([.. world.Scene.Roots, .. market.Stalls.Roots]));
foreach (Mesh mesh in world.FarShore.Meshes)
    Write($"packages/lake/far/meshes/{mesh.name}.mesh", mesh);
WriteFile("packages/lake/far/scenes/FarShore.json", StoredFile.WriteScene(world.FarShore.Roots));

var people = new Villagers(world.Materials);
foreach (AnimationClip clip in people.Clips)
    Write($"people/motions/{clip.name}.json", clip);
Write("people/Villager.json", people.Controller);
foreach (Mesh mesh in people.Meshes)
    Write($"people/meshes/{mesh.name}.mesh", mesh);
foreach (SceneObject person in people.Templates)
    Write($"people/{person.name}.json", person);
foreach (SceneObject garment in people.Clothes)
    Write($"people/clothes/{garment.name}.json", garment);
foreach (SceneObject person in people.Crowd)
    Write($"people/crowd/{person.name}.json", person);
string poses = Path.Combine(folder, "AnimationTexture");
Directory.CreateDirectory(poses);
File.WriteAllBytes($"{poses}/{CrowdFigure.PrototypeName}.bytes", AnimationBaker.Bake(people.Templates[0], people.CrowdClips));
Write("people/Ways.json", VillagerRoutes.Create());
var byTheFire = new FiresideCutin(world.Scene, world.Materials, people);
Write("cutins/meshes/Square.mesh", byTheFire.SquareMesh);
Write("cutins/ByTheFire.json", byTheFire.Template);
WriteWideLand(world.Scene, world.Materials);

// Write this file last: the build uses it as the sign that all files exist.
WriteFile("scenes/Sample.json", scene);
return 0;

void WriteWideLand(SceneBuilder village, Materials materials)
{
    const string Scene = $"scenes/{OpenWorld.Name}.json";
    var land = new OpenWorld(village, materials);
    Write("sample/wide/Map.texture", land.MapTexture);
    Write("sample/wide/Land.json", land.LandMaterial);
    Write("sample/wide/Water.json", land.WaterMaterial);
    Write("sample/wide/WaterFromBelow.json", land.UnderwaterSurfaceMaterial);
    Write("sample/wide/Look.json", land.Profile);
    Write("sample/wide/UnderWater.json", land.UnderwaterProfile);
    foreach (Mesh mesh in land.Scene.Meshes)
        Write($"sample/wide/{mesh.name}.mesh", mesh);
    land.WriteTiles(new(folder, AssetsFolder + Scene));
    WriteFile(Scene, StoredFile.WriteScene(land.Scene.Roots));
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
    var (asset, voxels) = keptBricks.GetOrBake(mesh, $"{AssetsFolder}{path}.bytes");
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
