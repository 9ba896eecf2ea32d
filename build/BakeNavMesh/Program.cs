using System.Text;
using System.Text.Json;
using BakeNavMesh;
using Baking;
using Engine;
using Engine.Rendering;

// Creates the navigation mesh of a scene and writes it to the directory from which the client loads it:
//
//     dotnet run -c Release --project build/BakeNavMesh -- content/Assets/Package/scenes/Yard.json
//
// Objects on the layer "Terrain" are walkable; all other objects are obstacles. Both meshes and box colliders are used. To
// reserve space for an object that a script creates later, add a box collider to the scene file.
const string Scenes = "Assets/Package/scenes/";

if (args is not [string file])
{
    Console.Error.WriteLine("Usage: BakeNavMesh SCENE, for example content/Assets/Package/scenes/Yard.json");
    return 2;
}
file = Path.GetFullPath(file);
int end = file.IndexOf(Scenes, StringComparison.Ordinal);
if (end < 0 || !File.Exists(file))
{
    Console.Error.WriteLine($"{file} is not a scene file in a directory {Scenes}");
    return 2;
}

MainThread.Claim();
string content = file[..end];
Resources.AddResolver(new DirectoryAssets(content, Path.Combine(content, "../out/sample")));
string objects;
try
{
    using var scene = JsonDocument.Parse(
        File.ReadAllBytes(file),
        new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true }
    );
    objects = scene.RootElement.GetProperty("objects").GetRawText();
}
catch (Exception error) when (error is JsonException or KeyNotFoundException or InvalidOperationException)
{
    Console.Error.WriteLine(error is JsonException ? $"{file}: {error.Message}" : $"""{file} has no array "objects".""");
    return 1;
}

// Children of an object in a file are a template, whose components are not started.
string template = $$"""{ "name": "Scene", "children": {{objects}} }""";
var root = (SceneObject)AssetFormats.Load(file, Encoding.UTF8.GetBytes(template), typeof(SceneObject))!;

int terrain = LayerMask.NameToLayer("Terrain");
var ground = new List<Triangle>();
var obstacles = new List<Triangle>();
foreach (MeshFilter filter in root.GetComponentsInChildren<MeshFilter>(includeInactive: true))
    if (filter.sharedMesh is { } mesh)
        AddTriangles(filter, Triangle.FromMesh(mesh, filter.transform.localToWorldMatrix));
foreach (BoxCollider box in root.GetComponentsInChildren<BoxCollider>(includeInactive: true))
    AddTriangles(
        box,
        Triangle.FromUnitCube(box.transform.localToWorldMatrix * Matrix4x4.TRS(box.center, Quaternion.identity, box.size))
    );
if (ground.Count == 0)
{
    Console.Error.WriteLine("""The scene has no walkable objects. They need a mesh or a box collider, and "layer": "Terrain".""");
    return 1;
}

Vector3 min = ground.Aggregate(ground[0].Min, (corner, triangle) => Vector3.Min(corner, triangle.Min)),
    max = ground.Aggregate(ground[0].Max, (corner, triangle) => Vector3.Max(corner, triangle.Max));
byte[] tiles;
try
{
    tiles = NavMeshBaker.Bake(new() { Area = new(min.x, min.z, max.x - min.x, max.z - min.z) }, ground, obstacles);
}
catch (NavMeshException error)
{
    Console.Error.WriteLine(error.Message);
    return 1;
}
string target = Path.Combine(content, "Assets/Package/navigation", Path.GetFileNameWithoutExtension(file) + ".bytes");
Directory.CreateDirectory(Path.GetDirectoryName(target)!);
File.WriteAllBytes(target, tiles);
Console.WriteLine($"{target}: {tiles.Length:N0} bytes");
return 0;

void AddTriangles(Component shape, IEnumerable<Triangle> triangles) =>
    (shape.sceneObject.layer == terrain ? ground : obstacles).AddRange(triangles);
