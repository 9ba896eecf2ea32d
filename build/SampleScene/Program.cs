/*
 * Builds the sample world in memory and stores it as asset files below the output directory given
 * as the only argument. Write stores an asset and registers its path, so the steps run from assets
 * that are referred to, such as textures and meshes, to the materials, objects and scenes that use
 * them. WriteFile stores plain bytes without registering them. The main scene is serialized midway
 * but written at the very end.
 */
using Baking;
using Engine;
using NimbraRenderer.GlobalSDF;
using SampleScene;
using SampleScene.Characters;
using SampleScene.Cutins;
using SampleScene.Images;
using SampleScene.OpenWorld;
using SampleScene.Scenery;
using SampleScene.Sounds;

// The trailing slash matters, because paths are appended by plain concatenation.
const string AssetsDirectory = "Assets/Package/";

// Creates the sample scene and its assets: SampleScene OUTPUT
if (args is not [string outputDirectory])
{
    // Anything but exactly one argument ends here with exit code 2, before any file is written.
    Console.Error.WriteLine("Usage: SampleScene OUTPUT");
    return 2;
}
MainThread.Claim();
var world = new SampleWorld();
foreach (Texture2D texture in world.Materials.Textures)
    Write($"sample/textures/{texture.name}.texture", texture);
foreach (Material material in world.Materials.All)
    Write($"sample/materials/{material.name}.json", material);
// The mesh name becomes the file name, so two meshes with the same name would overwrite each
// other.
foreach (Mesh mesh in world.Scene.Meshes)
    Write($"sample/meshes/{mesh.name}.mesh", mesh);
// The cache lies next to the output directory, not inside it, so it is not part of the output.
var brickCache = new BrickCache(Path.Combine(outputDirectory, "../bricks"));
// This calls WriteBricks for the meshes that need bricks. It has to run before the scene is
// serialized, or the added components would be missing from it.
DistanceFieldObjects.AddComponents(world.Scene.Roots, WriteBricks);
// This has to follow AddComponents, whose callbacks request the entries that are in use.
brickCache.DeleteUnused();
Write("sample/look.json", world.Profile);
Write("sample/underwater.json", world.UnderwaterProfile);
Write("ui/icons.texture", TextIcons.CreateSheet());
Write("ui/shade.texture", NoticeBoardImages.TitleShadow);
Write("views/digits.texture", SegmentDigits.Sheet);
foreach (Texture2D texture in ParticleSheets.All)
    Write($"effects/{texture.name}.texture", texture);
// These images are stored as PNG bytes through WriteFile, so their paths are not registered for
// references from other assets.
foreach (Texture2D texture in NoticeBoardImages.All)
    WriteFile($"ui/atlases/board/{texture.name}.png", texture.EncodeToPNG());
foreach (Texture2D texture in Postcards.All)
    Write($"ui/postcards/{texture.name}.texture", texture);
string sounds = Path.Combine(outputDirectory, "Assets/Content/Wwise/Sounds");
AmbientSounds.Write(sounds);
SpellSounds.Write(sounds);
Music.Write(sounds + "/Music");
string videos = Path.Combine(outputDirectory, AssetsDirectory, "sample/films");
// The directory is created here because the video does not go through WriteFile, which creates
// directories itself.
Directory.CreateDirectory(videos);
ClockVideo.Write(videos + "/Clock.mp4");
// The bytes are fixed here, so later steps that receive world.Scene, such as the cutin and the
// open world, cannot change the stored scene.
byte[] scene = StoredFile.WriteScene(world.Scene.Roots);
var market = new Market(world.Materials);
foreach (Mesh mesh in market.Stalls.Meshes)
    Write($"people/market/{mesh.name}.mesh", mesh);
Write("people/market/Stalls.json", market.Stalls.Roots[0]);
// The stalls are stored apart from the scene, but they are included here so that the navigation
// mesh accounts for them.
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
string poses = Path.Combine(outputDirectory, "AnimationTexture");
Directory.CreateDirectory(poses);
File.WriteAllBytes($"{poses}/{CrowdCharacter.PrototypeName}.bytes", AnimationBaker.Bake(people.Templates[0], people.CrowdClips));
Write("people/Ways.json", VillagerRoutes.Create());
var cutin = new FiresideCutin(world.Scene, world.Materials, people);
Write("cutins/meshes/Square.mesh", cutin.SquareMesh);
Write("cutins/ByTheFire.json", cutin.Template);
WriteOpenWorld(world.Scene, world.Materials);

// Write this file last: the build uses it as the sign that all files exist.
WriteFile("scenes/Sample.json", scene);
return 0;

void WriteOpenWorld(SceneBuilder village, Materials materials)
{
    // As a constant, this requires OpenWorldScene.Name to be a constant too.
    const string Scene = $"scenes/{OpenWorldScene.Name}.json";
    var openWorld = new OpenWorldScene(village, materials);
    Write("sample/wide/Map.texture", openWorld.MapTexture);
    Write("sample/wide/Land.json", openWorld.TerrainMaterial);
    Write("sample/wide/Water.json", openWorld.WaterMaterial);
    Write("sample/wide/WaterFromBelow.json", openWorld.UnderwaterSurfaceMaterial);
    Write("sample/wide/Look.json", openWorld.Profile);
    Write("sample/wide/UnderWater.json", openWorld.UnderwaterProfile);
    foreach (Mesh mesh in openWorld.Scene.Meshes)
        Write($"sample/wide/{mesh.name}.mesh", mesh);
    openWorld.WriteTiles(new(outputDirectory, AssetsDirectory + Scene));
    WriteFile(Scene, StoredFile.WriteScene(openWorld.Scene.Roots));
}

void Write(string path, Engine.Object asset)
{
    // The path is registered only after the file is stored, so a failed write leaves no reference
    // to it.
    WriteFile(path, StoredFile.Write(asset));
    // Register the path, by which other assets refer to this asset.
    AssetFormats.Written(AssetsDirectory + path, asset);
}

// Stores the bricks of a mesh as two files and returns an object that stands for them. A mesh
// named Tower gives Tower.json and Tower.bytes in sample/bricks.
GlobalSDFBrickAsset WriteBricks(Mesh mesh)
{
    string path = $"sample/bricks/{mesh.name}";
    var (asset, voxels) = brickCache.GetOrBake(mesh, $"{AssetsDirectory}{path}.bytes");
    WriteFile(path + ".json", asset);
    WriteFile(path + ".bytes", voxels);
    // The cache returns the asset as bytes, so an empty object is registered under the path of the
    // JSON file. Components that hold it can then be stored as references to that file.
    var reference = new GlobalSDFBrickAsset();
    AssetFormats.Written($"{AssetsDirectory}{path}.json", reference);
    return reference;
}

void WriteFile(string path, byte[] content)
{
    // For example, ui/icons.texture ends up in Assets/Package/ui below the output directory.
    // Missing directories are created, and an existing file is replaced.
    string fullPath = Path.Combine(outputDirectory, AssetsDirectory + path);
    Directory.CreateDirectory(Path.GetDirectoryName(fullPath)!);
    File.WriteAllBytes(fullPath, content);
}
