/*
 * Passes the orders of scripts about bullets to the mesh, which keeps the bullets in a dictionary
 * by ID. Adding and replacing first build a Bullet from the config, while pausing and clearing
 * hits change the stored object directly. Apart from adding, an order for an unknown ID does
 * nothing. TileMesh.Update moves the bullets, and GetAllBulletInfo reports them.
 */
using Interpreter.Binding;
using Modules.TileMesh.Bullets;
using Modules.Units;

namespace Modules.TileMesh;

// The functions for bullets.
partial class TileMeshModule
{
    [Py(Doc = "Fires a bullet. Returns False if its ID is already in use, or if its type or track does not exist.")]
    public static bool AddBullet(TileMesh mesh, BulletConfig bulletConfig) => mesh.Add(bulletConfig);

    [Py(Doc = "Removes a bullet.")]
    public static void DeleteBullet(TileMesh mesh, long id) => mesh.DeleteBullet(id);

    /// <summary>
    /// The id argument selects the entry to replace; the ID inside the config is not used as the
    /// key. If no bullet can be created from the config, the old one stays.
    /// </summary>
    [Py(Doc = "Replaces a bullet with a new one.")]
    public static void ResetBulletConfig(TileMesh mesh, long id, BulletConfig bulletConfig) => mesh.ResetBullet(id, bulletConfig);

    [Py(Doc = "Clears the list of units that a bullet has hit, so that it can hit them again.")]
    public static void ClearBulletCrashed(TileMesh mesh, long id)
    {
        if (mesh.Bullets.TryGetValue(id, out Bullet? bullet))
            bullet.HitUnitIds.Clear();
    }

    [Py(Doc = "Pauses or resumes a bullet.")]
    public static void SetBulletPause(TileMesh mesh, long id, bool pause)
    {
        if (mesh.Bullets.TryGetValue(id, out Bullet? bullet))
            bullet.IsPaused = pause;
    }

    /// <summary>
    /// ToArray copies the hit IDs, so the dictionaries are built from that copy and not from the
    /// bullet's own collection.
    /// </summary>
    [Py(Doc = "Returns the state and the position of each bullet, and the IDs of the units that it has hit.")]
    public static PyValue GetAllBulletInfo(TileMesh mesh) =>
        Snapshot.DescribeAll(
            mesh.Bullets,
            static entry =>
                (entry.Key, State: (int)entry.Value.State, entry.Value.Position, HitUnitIds: entry.Value.HitUnitIds.ToArray()),
            static bullet =>
                PyValue.Dict(
                    ("id", bullet.Key),
                    ("state", bullet.State),
                    ("x", bullet.Position.x),
                    ("y", bullet.Position.y),
                    ("z", bullet.Position.z),
                    ("crash_list", PyValue.Of(bullet.HitUnitIds))
                )
        );
}
