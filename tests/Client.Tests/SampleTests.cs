/*
 * Drives the sample from a Python script within the client, one menu group per test case. The
 * script replaces the client's logic tick with its own, which still calls that of the sample and
 * then advances a generator with the visits. The generator checks that the camera, the scene and
 * the number of objects are as before after each visit. The C# side only fills in the group, waits
 * for the client to end and judges its output.
 */
using Tests;

namespace ClientTests;

/// <summary>
/// Tests the sample like a player who visits all entries of its menu, one after the other, in a small window.
/// </summary>
public sealed class SampleTests : IDisposable
{
    /// <summary>
    /// Each yield in visit_all gives the number of ticks until the generator continues: after
    /// "yield 12", tick counts pause down and resumes on the twelfth call. The visits start on the
    /// fifth tick after sample.scripts is filled. Both the end of the generator and a failed
    /// assertion quit the client, but only the latter is raised again, so that its traceback
    /// appears in the output. The waits after a visit give the sample time to remove its objects
    /// before they are counted.
    /// </summary>
    const string Visitor = """
        import StartGame, sample
        from Ambrix import LogicConfig
        from Engine import Application, Camera, MeshRenderer, SceneManager, SceneObject, SkinnedMeshRenderer
        from Engine.Timelines import TimelineDirector

        def shown():
            '''Returns the number of objects and characters in the village.'''
            found = [*SceneObject.FindComponents(MeshRenderer), *SceneObject.FindComponents(SkinnedMeshRenderer)]
            return sum(thing.sceneObject.scene.name == 'Sample' for thing in found)

        def visit_all(day, menu, offers):
            '''Visits the entries of a menu group. Each yield returns a number of frames to wait.'''
            menu.FLIGHT, day.SPEED = 0, 1000  # Skip the camera flights.
            menu.press()
            entries = offers.offers('GROUP')
            assert all(script.ENTRY['group'] in menu.GROUPS for script in offers.offers())
            for script in entries:
                camera = Camera.get_main().transform
                place, view, things = camera.position, Camera.get_main().fieldOfView, shown()
                menu.state['menu'].choose('GROUP')
                assert script in menu.state['menu'].scripts
                menu.visit(script)
                assert not menu.state['menu'].is_open()
                while menu.state['flight'] and menu.state['flight'].isAlive:
                    yield 1
                yield 12
                menu.press()
                assert menu.state['menu'].is_open() and not offers.running, script
                while menu.state['flight'].isAlive:
                    yield 1
                assert (camera.position - place).magnitude < 0.01 and Camera.get_main().fieldOfView == view, script
                assert SceneManager.get_activeScene().name == 'Sample', script
                # The ghost disappears when the night ends.
                yield 2
                assert shown() == things, script
            # Visit each entry again, then switch to the open world, where most scripts cannot continue.
            for script in entries:
                camera = Camera.get_main()
                place = camera.transform.position
                menu.visit(script)
                while menu.state['flight'] and menu.state['flight'].isAlive:
                    yield 1
                yield 2
                offers.start(offers.wide_land)
                while SceneManager.get_activeScene().name == 'Sample':
                    yield 1
                menu.press()
                offers.stop(offers.wide_land)
                yield 2
                assert Camera.get_main() is camera and not offers.running, script
                assert (camera.transform.position - place).magnitude < 0.01, script
            if 'GROUP' == 'stories':
                yield from see_to_the_end(day, menu, offers)
            print('visited', len(entries))

        def see_to_the_end(day, menu, offers):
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
            assert not menu.state['visited'] and not offers.running and day.clock['hour'] == hour

        def tick(*times):
            global visits, pause
            sample.tick(*times)
            if not sample.scripts:
                return
            pause -= 1
            if pause > 0:
                return
            try:
                from sample import day, menu, offers
                visits = visits or visit_all(day, menu, offers)
                pause = next(visits)
            except BaseException as end:
                Application.Quit()
                if not isinstance(end, StopIteration):
                    raise

        visits, pause = None, 5
        LogicConfig.set_LogicTick(tick)
        """;

    readonly TempFolder folder = new();
    /// <summary>
    /// The settings have to be in place before the client starts. As a field, they exist before the
    /// test method runs and are disposed after the client.
    /// </summary>
    readonly PlayerSettings settings = new("""{ "window.width": 320, "window.height": 180 }""");

    public void Dispose()
    {
        settings.Dispose();
        folder.Dispose();
    }

    /// <summary>
    /// A new menu group needs its own line here, because the script visits only the group that it
    /// is given.
    /// </summary>
    [Theory]
    [InlineData("people")]
    [InlineData("nature")]
    [InlineData("stories")]
    [InlineData("screens")]
    [InlineData("services")]
    [InlineData("tools")]
    public void EverythingInTheMenuCanBeVisitedAndLeft(string group)
    {
        string script = folder["boot.py"];
        // The quote in the pattern limits the replacement to the string 'GROUP'. Without it,
        // menu.GROUPS would be changed too.
        File.WriteAllText(script, Visitor.Replace("GROUP'", group + "'"));
        using var client = ClientProcess.Offscreen(ClientProcess.Folder, "--boot", script);
        var (code, output) = client.WaitForEnd();
        Assert.Equal(0, code);
        // The count is printed only after the last visit, so it shows that the generator was not
        // cut short. A group without entries prints "visited 0" and fails.
        Assert.Matches(@"\nvisited [1-9]", output);
        // The exit code is not enough, as the script also quits the client normally when an
        // assertion fails.
        Assert.DoesNotMatch("(?i)traceback|exception|error:", output);
    }
}
