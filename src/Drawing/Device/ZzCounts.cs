/*
 * Counts draws, instances, triangles and vertices by pass, material and mesh, over six frames on
 * request. EndFrame looks for a .want file in the folder that ZZ_COUNTS names, deletes it and
 * starts the count. Note adds draws while it runs, and the sixth EndFrame after the start writes
 * the sums and clears them.
 */
namespace Engine.Rendering;

static class ZzCounts
{
    static readonly string? folder = Environment.GetEnvironmentVariable("ZZ_COUNTS");
    static readonly Dictionary<(string, string, string), (long draws, long inst, long tris, long verts)> all = [];
    static readonly Dictionary<(object, int), int> unique = [];
    static int left;
    static string file = "";

    public static void Note(MeshBase mesh, int subMesh, Material material, int pass, int count, int indices)
    {
        if (left == 0)
            return;
        // The field is found by name, so renaming it in StreamMesh still compiles but throws here.
        var m =
            mesh as Mesh
            ?? (Mesh?)
                typeof(StreamMesh)
                    .GetField("rest", System.Reflection.BindingFlags.NonPublic | System.Reflection.BindingFlags.Instance)!
                    .GetValue(mesh);
        int verts = indices;
        if (m is not null && m.isReadable)
        {
            int sub = Math.Min(subMesh, m.subMeshCount - 1);
            // Triangles 0 1 2 and 2 1 3 count as 4 vertices, not 6.
            if (!unique.TryGetValue((m, sub), out verts))
                unique[(m, sub)] = verts = m.GetTriangles(sub).Distinct().Count();
        }
        string p = material.shader.Pass(pass).Name;
        var key = (p, material.name, m?.name ?? mesh.name);
        var a = all.GetValueOrDefault(key);
        // 36 indices with 10 instances add 12 * 10 = 120 triangles.
        all[key] = (a.draws + 1, a.inst + count, a.tris + (long)indices / 3 * count, a.verts + (long)verts * count);
    }

    public static void EndFrame()
    {
        if (folder is null)
            return;
        if (left > 0 && --left == 0)
        {
            // The search for "*.want" does not match "a.want.out".
            File.WriteAllLines(
                file + ".out",
                all.Select(x =>
                    $"{x.Key.Item1}\t{x.Key.Item2}\t{x.Key.Item3}\t{x.Value.draws}\t{x.Value.inst}\t{x.Value.tris}\t{x.Value.verts}"
                )
            );
            all.Clear();
        }
        else if (left == 0 && Directory.GetFiles(folder, "*.want").FirstOrDefault() is { } w)
        {
            File.Delete(w);
            file = w;
            left = 6;
        }
    }
}
