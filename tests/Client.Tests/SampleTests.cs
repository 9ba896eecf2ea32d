using Tests;

namespace ClientTests;

/// <summary>
/// Tests the sample like a player who visits all entries of its menu, one after the other, in a small window.
/// </summary>
public sealed class SampleTests : IDisposable
{
    const string VisitorScript = """
        import StartGame, sample
        from Ambrix import LogicConfig
        from Engine import Application, Camera, MeshRenderer, SceneManager, SceneObject, SkinnedMeshRenderer
        from Engine.Timelines import TimelineDirector

        def count_objects():
            '''Returns the number of objects and characters in the village.'''
            found = [*SceneObject.FindComponents(MeshRenderer), *SceneObject.FindComponents(SkinnedMeshRenderer)]
            return sum(renderer.sceneObject.scene.name == 'Sample' for renderer in found)

        def visit_all(day, menu, menu_entries):
            '''Visits the entries of a menu group. Each yield returns a number of frames to wait.'''
            menu.FLIGHT, day.SPEED = 0, 1000  # Skip the camera flights.
            menu.press()
            entries = menu_entries.get_entries('GROUP')
            assert all(script.ENTRY['group'] in menu.GROUPS for script in menu_entries.get_entries())
            for script in entries:
                camera = Camera.get_main().transform
                position, view, count = camera.position, Camera.get_main().fieldOfView, count_objects()
                menu.state['menu'].choose('GROUP')
                assert script in menu.state['menu'].scripts
                menu.visit(script)
                assert not menu.state['menu'].is_open()
                while menu.state['flight'] and menu.state['flight'].isAlive:
                    yield 1
                yield 12
                menu.press()
                assert menu.state['menu'].is_open() and not menu_entries.running, script
                while menu.state['flight'].isAlive:
                    yield 1
                assert (camera.position - position).magnitude < 0.01 and Camera.get_main().fieldOfView == view, script
                assert SceneManager.get_activeScene().name == 'Sample', script
                # The ghost disappears when the night ends.
                yield 2
                assert count_objects() == count, script
            # Visit each entry again, then switch to the open world, where most scripts cannot continue.
            for script in entries:
                camera = Camera.get_main()
                position = camera.transform.position
                menu.visit(script)
                while menu.state['flight'] and menu.state['flight'].isAlive:
                    yield 1
                yield 2
                menu_entries.start(menu_entries.open_world)
                while SceneManager.get_activeScene().name == 'Sample':
                    yield 1
                menu.press()
                menu_entries.stop(menu_entries.open_world)
                yield 2
                assert Camera.get_main() is camera and not menu_entries.running, script
                assert (camera.transform.position - position).magnitude < 0.01, script
            if 'GROUP' == 'stories':
                yield from see_to_the_end(day, menu, menu_entries)
            print('visited', len(entries))

        def see_to_the_end(day, menu, menu_entries):
            '''Checks that the end of a story restores the camera and the time of day.'''
            from sample import cutin
            hour = day.clock['hour']
            menu.visit(cutin)
            while not cutin.is_playing():
                yield 1
            assert day.clock['hour'] == day.MIDNIGHT
            cutin.timeline().GetComponent(TimelineDirector).time = 22
            while cutin.is_playing():
                yield 1
            yield 3
            assert not menu.state['visited'] and not menu_entries.running and day.clock['hour'] == hour

        def tick(*times):
            global visits, pause
            sample.tick(*times)
            if not sample.scripts:
                return
            pause -= 1
            if pause > 0:
                return
            try:
                from sample import day, menu, menu_entries
                visits = visits or visit_all(day, menu, menu_entries)
                pause = next(visits)
            except BaseException as end:
                Application.Quit()
                if not isinstance(end, StopIteration):
                    raise

        visits, pause = None, 5
        LogicConfig.set_LogicTick(tick)
        """;

    readonly TempDirectory directory = new();
    readonly PlayerSettings settings = new("""{ "window.width": 320, "window.height": 180 }""");

    public void Dispose()
    {
        settings.Dispose();
        directory.Dispose();
    }

    [Theory]
    [InlineData("people")]
    [InlineData("nature")]
    [InlineData("stories")]
    [InlineData("screens")]
    [InlineData("services")]
    [InlineData("tools")]
    public void MenuEntriesCanBeVisitedAndLeft(string group)
    {
        string script = directory["boot.py"];
        File.WriteAllText(script, VisitorScript.Replace("GROUP'", group + "'"));
        using var client = ClientProcess.StartOffscreen(ClientProcess.ProgramDirectory, "--boot", script);
        var (code, output) = client.WaitForExit();
        Assert.Equal(0, code);
        Assert.Matches(@"\nvisited [1-9]", output);
        Assert.DoesNotMatch("(?i)traceback|exception|error:", output);
    }
}
