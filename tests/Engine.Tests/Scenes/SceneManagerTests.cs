/*
 * Checks the order of events and the surviving objects when scenes are loaded, replaced and
 * unloaded. The test class is itself the asset resolver: FindScene supplies three small scenes
 * from memory, so no files are needed. Handlers of the SceneManager events write one line each
 * into a shared list, which the tests compare as text. Background loads advance only while
 * RunFramesUntil runs frames.
 */
using System.Text;
using Engine;
using EngineTests.Objects;

namespace EngineTests.Scenes;

public class SceneManagerTests : EngineTest, IAssetResolver
{
    readonly List<string> events = [];

    public SceneManagerTests()
    {
        Resources.AddResolver(this);
        SceneManager.SceneLoaded += OnSceneLoaded;
        SceneManager.SceneUnloaded += OnSceneUnloaded;
        SceneManager.ActiveSceneChanged += OnActiveSceneChanged;
    }

    /// <summary>
    /// The events and the resolver list outlive the test, so whatever the constructor added must be
    /// removed, or later tests would still call this instance.
    /// </summary>
    public override void Dispose()
    {
        SceneManager.ActiveSceneChanged -= OnActiveSceneChanged;
        SceneManager.SceneUnloaded -= OnSceneUnloaded;
        SceneManager.SceneLoaded -= OnSceneLoaded;
        Resources.RemoveResolver(this);
        base.Dispose();
    }

    public Engine.Object? Resolve(string path, Type type) => null;

    /// <summary>
    /// Returns a scene with two root objects, the first with a CallbackRecorder, or null for an
    /// unknown name. The three dollar signs make only triple braces insert values, so the JSON
    /// braces can stand as they are. Trailing spaces are valid in JSON and only add to the size.
    /// </summary>
    public SceneFile? FindScene(string name) =>
        name is "Town" or "Wood" or "Land"
            ? new(
                $"scenes/{name}.json",
                Encoding.UTF8.GetBytes(
                    $$$"""{"objects":[{"name":"{{{name}}} root","components":[{"{{{typeof(CallbackRecorder).FullName}}}":{}}]},{"name":"second"}]}"""
                        // This scene takes longer to read.
                        + new string(' ', name == "Land" ? 10_000_000 : 0)
                )
            )
            : null;

    void OnSceneLoaded(Scene scene, LoadSceneMode mode) => events.Add($"loaded {scene} {mode} {scene.GetRootObjects().Length}");

    void OnSceneUnloaded(Scene scene) => events.Add($"unloaded {scene}");

    /// <summary>
    /// The number of root objects shows whether the new scene already has its content when the
    /// event is raised.
    /// </summary>
    void OnActiveSceneChanged(Scene from, Scene to) => events.Add($"active {from} {to} {to.GetRootObjects().Length}");

    [Fact]
    public void SingleSceneLoadKeepsOnlyPersistentObjects()
    {
        SceneManager.LoadScene("Town");
        // Events and calls of the first load are dropped here and by TakeCalls, so the assertions
        // see only the change to Wood.
        events.Clear();
        var persistent = new SceneObject("kept");
        Engine.Object.DontDestroyOnLoad(persistent);
        CallbackRecorder town = SceneObject.Find("Town root")!.GetComponent<CallbackRecorder>()!;
        town.TakeCalls();

        SceneManager.LoadScene("Wood");
        // Wood has 2 root objects and not 3: the kept object survives, but does not move into the
        // new scene.
        Assert.Equal(["unloaded Town", "active Town Wood 2", "loaded Wood Single 2"], events);
        Assert.Equal("disable destroy", town.TakeCalls());
        Assert.True(persistent.Exists());
        Assert.Same(persistent, SceneObject.Find("kept"));
        Assert.Equal(("Wood", 1), (SceneManager.activeScene.name, SceneManager.sceneCount));
        Assert.Same(SceneManager.activeScene, new SceneObject("new").scene);
    }

    [Fact]
    public void SceneReplacedDuringLoadIsDiscarded()
    {
        CallbackRecorder leaving = new SceneObject("leaving").AddComponent<CallbackRecorder>();
        // Starts another load from inside the first one, while the old scene is being torn down
        // for Town. The later request must win, and Town must not be announced as loaded.
        leaving.onCall = call => _ = call == "destroy" ? SceneManager.LoadScene("Wood") : null;
        SceneManager.LoadScene("Town");
        Assert.Equal(("Wood", 1), (SceneManager.activeScene.name, SceneManager.sceneCount));
        Assert.Null(SceneObject.Find("Town root"));
        Assert.DoesNotContain(events, entry => entry.StartsWith("loaded Town", StringComparison.Ordinal));
    }

    [Fact]
    public void SceneLoadsInBackgroundNextToOthers()
    {
        Scene active = SceneManager.activeScene;
        AsyncOperation loading = SceneManager.LoadSceneAsync("Town", LoadSceneMode.Additive)!;
        Assert.False(loading.isDone);
        RunFramesUntil(() => loading.isDone);
        Scene town = SceneManager.GetSceneByName("Town")!;
        // Whether "start" has been recorded yet depends on how many frames have run, so the text
        // is cut off before it.
        Assert.Equal("create enable", town.GetRootObjects()[0].GetComponent<CallbackRecorder>()!.TakeCalls().Split(" start")[0]);
        Assert.Same(active, SceneManager.activeScene);

        AsyncOperation unloading = SceneManager.UnloadSceneAsync(town)!;
        RunFramesUntil(() => unloading.isDone);
        Assert.Null(SceneObject.Find("Town root"));
        // An additive load leaves the active scene alone, so no "active" entry appears.
        Assert.Equal(["loaded Town Additive 2", "unloaded Town"], events);
        Assert.False(town.isLoaded);
        // A scene that is already unloaded gives no operation to wait for.
        Assert.Null(SceneManager.UnloadSceneAsync(town));
    }

    [Fact]
    public void ScenesLoadInOrderOfRequests()
    {
        AsyncOperation first = SceneManager.LoadSceneAsync("Land")!;
        AsyncOperation second = SceneManager.LoadSceneAsync("Town", LoadSceneMode.Additive)!;
        RunFramesUntil(() => first.isDone && second.isDone);
        // Land takes longer to read but was requested first. If Town finished before it, the
        // single load of Land would remove Town and the count would be 1, not 2.
        Assert.Equal(("Land", 2), (SceneManager.activeScene.name, SceneManager.sceneCount));

        // A synchronous load also replaces scenes that are still being loaded.
        first = SceneManager.LoadSceneAsync("Land", LoadSceneMode.Additive)!;
        SceneManager.LoadScene("Wood");
        // The overtaken operation must still become done, or code waiting for it would hang,
        // although its scene is not kept.
        RunFramesUntil(() => first.isDone);
        Assert.Equal(("Wood", 1), (SceneManager.activeScene.name, SceneManager.sceneCount));
    }

    [Fact]
    public void UnknownSceneIsReported()
    {
        Assert.Null(SceneManager.LoadSceneAsync("Nowhere"));
        Assert.Contains("the scene \"Nowhere\"", TakeProblem());
    }
}
