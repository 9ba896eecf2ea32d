using Interpreter.Binding;
using Modules.TileMesh.Bullets;
using Modules.Units;

namespace Modules.TileMesh;

// The functions for bullets.
partial class TileMeshModule
{
    [Py(Doc = "Fires a bullet; False when its id is taken, or there is no such type or track.")]
    public static bool AddBullet(TileMesh mesh, BulletConfig bulletConfig) => mesh.Add(bulletConfig);

    [Py(Doc = "Removes a bullet.")]
    public static void DeleteBullet(TileMesh mesh, long id) => mesh.DeleteBullet(id);

    [Py(Doc = "Fires a bullet anew.")]
    public static void ResetBulletConfig(TileMesh mesh, long id, BulletConfig bulletConfig) => mesh.ResetBullet(id, bulletConfig);

    [Py(Doc = "Forgets which units a bullet has met, so that it can meet them again.")]
    public static void ClearBulletCrashed(TileMesh mesh, long id)
    {
        if (mesh.Bullets.TryGetValue(id, out Bullet? bullet))
            bullet.HitUnitIds.Clear();
    }

    [Py(Doc = "Holds a bullet where it is, or lets it go on.")]
    public static void SetBulletPause(TileMesh mesh, long id, bool pause)
    {
        if (mesh.Bullets.TryGetValue(id, out Bullet? bullet))
            bullet.IsPaused = pause;
    }

    [Py(Doc = "All bullets with what they do, where they are and whom they have met.")]
    public static PyValue GetAllBulletInfo(TileMesh mesh) =>
        Snapshot.DescribeAll(
            mesh.Bullets,
            static entry =>
                (entry.Key, State: (int)entry.Value.State, entry.Value.Position, Crashed: entry.Value.HitUnitIds.ToArray()),
            static bullet =>
                PyValue.Dict(
                    ("id", bullet.Key),
                    ("state", bullet.State),
                    ("x", bullet.Position.x),
                    ("y", bullet.Position.y),
                    ("z", bullet.Position.z),
                    ("crash_list", PyValue.Of(bullet.Crashed))
                )
        );
}
