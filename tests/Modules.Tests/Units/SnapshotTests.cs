using Tests.Scripts;

namespace Modules.Tests.Units;

/// <summary>
/// Tests queries of collections that change during the query. The creation of the resulting Python objects can start a garbage
/// collection, whose finalizers may run scripts that add objects.
/// </summary>
public class SnapshotTests
{
    /// <param name="query">
    /// A script expression that returns an entry for each unit, trigger or bullet. At the start of the test, there are 100 of
    /// each type.
    /// </param>
    /// <param name="change">A script statement that adds an object with the ID i to the queried collection.</param>
    [Theory]
    [InlineData("scene.GetTriggerDebugInfo(s)", "scene.AddTrigger(s, area(i))")]
    [InlineData("entered()", "scene.AddTrigger(s, area(i))")]
    [InlineData("tile.GetAllUnitInfo(t)", "tile.AddUnit(t, new(tile.UnitConfig, i))")]
    [InlineData("placed()", "tile.AddUnit(t, new(tile.UnitConfig, i)); tile.SetUnitPosition(t, i, V())")]
    [InlineData("tile.GetAllBulletInfo(t)", "tile.AddBullet(t, new(tile.BulletConfig, i, bullet_type=1))")]
    [InlineData("pixel.GetAllUnitInfo(p)", "pixel.AddUnit(p, new(pixel.UnitConfig, i))")]
    public void QuerySucceedsWhenFinalizersChangeCollection(string query, string change) =>
        Python.RunScript(
            $$"""
            import gc, struct
            import vosk_scene_mgr as scene, vosk_tile_mesh as tile, vosk_pixel_mesh as pixel
            from vosk_math import Vector3 as V
            def new(cls, id, **values):
                made = cls()
                for name, value in dict(values, id=id).items(): setattr(made, name, value)
                return made
            area = lambda id: new(scene.TriggerConfig, id, trigger_type=2, radius=5)
            s, t, p = scene.SceneMgr(100, 100, 0, 0, 8, 5), tile.TileMesh(20, 20, 1, V(), 0), pixel.PixelMesh()
            p.InitByData('snapshots', struct.pack('<fffiiqqqq', 0, 0, 0, 1, 1, 9, 9, 0, 0) + bytes(81))
            scene.AddUnit(s, new(scene.UnitConfig, 1))
            for i in range(100):
                scene.AddTrigger(s, area(i)); tile.AddUnit(t, new(tile.UnitConfig, i)); pixel.AddUnit(p, new(pixel.UnitConfig, i))
                tile.AddBullet(t, new(tile.BulletConfig, i, bullet_type=1))
            reported = set()
            def entered():
                reported.update(report['id'] for report in scene.GetTriggerInfo(s, 1))
                return reported
            moved = set()
            def placed():
                for i in range(100): tile.SetUnitPosition(t, i, V())
                moved.update(event['id'] for event in tile.GetAllMoveInfo(t))
                return moved

            class Garbage:
                def __init__(self): self.itself = self
                def __del__(self):
                    global added
                    i = added = added + 1
                    {{change}}
            added = 1000
            usual = gc.get_threshold()
            gc.collect()
            gc.set_threshold(20, 1000, 1000)
            try:
                for _ in range(20):
                    Garbage()
                    assert len({{query}}) >= 100
            finally:
                gc.set_threshold(*usual)
            gc.collect()
            assert added == 1020 and len({{query}}) == 120
            """
        );
}
