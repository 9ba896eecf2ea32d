/*
 * Checks how models obtain controllers and clips from packed assets, and how they share and
 * release them. A test creates a model with CreateModel, requests assets by path and then calls
 * RunUntil, which keeps AnimLoadingManager updated until a condition holds. Loading is
 * asynchronous unless the assets are already in memory, so several tests assert both before and
 * after the wait. Script callbacks need Python, which is why those tests run inside RunWithPython.
 */
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using Interpreter.Runtime;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>Tests the asynchronous loading of controllers and clips for models.</summary>
public sealed class ClipLoadingTests : CharacterTest
{
    const string Role = MixAnimationMecanim.originalControllerPath;

    /// <summary>The clips of the role controller. The tests pack each clip into a separate bundle.</summary>
    static readonly string[] clipNames =
    [
        .. Enumerable.Range(1, 5).Select(i => $"State{i}"),
        "Move",
        "Dodge",
        "Switch",
        "StateHit",
    ];

    /// <summary>
    /// Clips last 0.25 seconds here, so a loaded clip can be told from the half-second clips of the
    /// base class. The two override controllers are based on the role controller and contain no
    /// clips, so a test can see from a missing override that one of them is in use.
    /// </summary>
    readonly PackedAssets assets = new([
        (Role, File.ReadAllText(ContentFolder.GetPath(Role))),
        .. clipNames.Select(state => (ClipPath(state), """{"Engine.AnimationClip":{"length":0.25}}""")),
        ("Assets/Package/ready.json", $$$"""{"Engine.AnimatorOverrideController":{"controller":"{{{Role}}}"}}"""),
        ("Assets/Package/last/ready.json", $$$"""{"Engine.AnimatorOverrideController":{"controller":"{{{Role}}}"}}"""),
    ]);

    public override void Dispose()
    {
        // RunWithPython claims the main thread for the test body, so it is claimed again here
        // before engine objects are touched. The loading manager goes first because its requests
        // refer to the assets, which are disposed of next.
        MainThread.Claim();
        AnimLoadingManager.OnDestroy();
        assets.Dispose();
        base.Dispose();
    }

    [Fact]
    public void CharacterIsReadyWhenAllClipsAreLoaded() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = CreateModel<MixAnimationMecanim>();
            string[] files = [.. clipNames.Select(ClipPath)];
            character.CreateAnimatorController(clipNames, files, func: callback.Function);
            RunUntil(() => character.isInited);
            Assert.Equal("['called']", callback.ReceivedArguments);
            Assert.All(clipNames, state => Assert.Equal(0.25f, character.clipOverrides![state]!.length));
            // No clip was requested for State7, so its override stays empty.
            Assert.Null(character.clipOverrides!["State7"]);
            // The packed clip has no events. The single one was added while the clip was being
            // assigned.
            Assert.Single(character.clipOverrides["StateHit"]!.events);
            character.Run();
            Assert.Equal(0.25f, Assert.Single(character.animator!.GetNextClips(0)).length);

            // Clips that are already loaded are not loaded again.
            character.CreateAnimatorController(clipNames[..3], files[..3], func: callback.Function);
            // There is no wait before this assertion: if nothing has to be loaded, the callback is
            // invoked within the call.
            Assert.Equal("['called', 'called']", callback.ReceivedArguments);

            // The range 1..2 holds just the path of State2, so State1 is now mapped to another
            // file. That file is loaded already, but the assignment is still completed later, and
            // both states then share one clip object.
            character.CreateAnimatorController(["State1"], files[1..2], func: callback.Function);
            Assert.Equal("['called', 'called']", callback.ReceivedArguments);
            RunUntil(() => callback.ReceivedArguments == "['called', 'called', 'called']");
            Assert.Same(character.clipOverrides["State2"], character.clipOverrides["State1"]);
        });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void LoadCallbacksAreInvokedInRequestOrder(bool isCombatModel) =>
        RunWithPython(() =>
        {
            using PyObject script = VAzaviz.CreateModule(
                "callers",
                """
                calls = []
                def first(): calls.append(1)
                def second(): calls.append(2)
                def third(): calls.append(3)
                """
            );
            MixAnimationMecanim character = CreateModel<MixAnimationMecanim>();
            SimpleAnimator model = CreateModel<SimpleAnimator>();
            // The request without a listener comes last and must not disturb the calls for the
            // other three.
            PyObject?[] listeners = [script.Get("first"), script.Get("second"), script.Get("third"), null];
            foreach (var (i, listener) in listeners.Index())
                if (isCombatModel)
                    character.CreateAnimatorController([clipNames[i]], [ClipPath(clipNames[i])], func: listener);
                else
                    model.CreateAnimatorController(Role, [clipNames[i]], [ClipPath(clipNames[i])], func: listener);
            // Waits for the first callback only, so the assertion also requires that the other two
            // have been called by then.
            RunUntil(() => script.Get("calls").ToString() != "[]");
            Assert.Equal("[1, 2, 3]", script.Get("calls").ToString());
        });

    /// <summary>Scripts may unload all assets while a character still exists.</summary>
    [Fact]
    public void CharacterLoadsMoreClipsAfterForcedUnload() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = CreateModel<MixAnimationMecanim>();
            character.CreateAnimatorController(["Move"], [ClipPath("Move")], func: callback.Function);
            RunUntil(() => callback.ReceivedArguments == "['called']");
            AssetSystem.ForceUnloadAllAssets();
            AssetSystem.UnloadUnusedAssets();
            // State2 is mapped to the file of Move, whose asset has just been unloaded, so it has
            // to be loaded a second time. The clip that Move received earlier must remain usable
            // as well.
            character.CreateAnimatorController(
                ["State1", "State2"],
                [ClipPath("State1"), ClipPath("Move")],
                func: callback.Function
            );
            RunUntil(() => callback.ReceivedArguments == "['called', 'called']");
            Assert.All(["Move", "State1", "State2"], state => Assert.Equal(0.25f, character.clipOverrides![state]!.length));
        });

    [Fact]
    public void MissingClipIsSkippedAndLogged() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = CreateModel<MixAnimationMecanim>();
            // One clip of the request fails. The model must still become ready and call the script
            // once, or the script would wait forever.
            character.CreateAnimatorController(["Move", "State1"], [ClipPath("Move"), "nowhere.json"], func: callback.Function);
            RunUntil(() => character.isInited);
            Assert.Equal("['called']", callback.ReceivedArguments);
            Assert.NotNull(character.clipOverrides!["Move"]);
            Assert.Null(character.clipOverrides["State1"]);
            Assert.Contains("nowhere.json", TakeProblem());
        });

    [Fact]
    public void ClipLoadsPerFrameAreLimitedAndShared()
    {
        for (int i = 0; i < 2; i++)
            CreateModel<MixAnimationMecanim>().CreateAnimatorController(clipNames, [.. clipNames.Select(ClipPath)]);
        // Up to here just the controller has been requested from the asset system. Clips are
        // queued until OnUpdate, so the providers that follow this number belong to clips.
        int controllerLoads = AssetSystem.GetAllProvider().Length;
        int[] loads = new int[3];
        for (int frame = 0; frame < loads.Length; frame++)
        {
            AnimLoadingManager.OnUpdate();
            AssetProviderBase[] clips = AssetSystem.GetAllProvider().Skip(controllerLoads).ToArray();
            // Both models ask for the same nine clips. Each clip has one provider with two
            // references instead of being loaded twice.
            Assert.All(clips, clip => Assert.Equal(2, clip.RefCount));
            loads[frame] = clips.Length;
        }
        // At most six clips are started per update: 6 in the first, the remaining 3 in the second,
        // which makes 9, and none in the third.
        Assert.Equal([6, 9, 9], loads);
    }

    [Fact]
    public void CallbackIsInvokedAfterControllerIsAssigned() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            SimpleAnimator model = CreateModel<SimpleAnimator>();
            model.CreateAnimatorController(Role, [], []);
            model.CreateAnimatorController(Role, [], [], func: callback.Function);
            // The controller is still loading, so the callback has to wait even though the request
            // contains no clips.
            Assert.Equal("[]", callback.ReceivedArguments);
            RunUntil(() => callback.ReceivedArguments != "[]");
            Assert.NotNull(model.animator!.controller);

            // Scripts are also notified if the controller cannot be loaded.
            model.CreateAnimatorController("nowhere.controller", ["Move"], [ClipPath("Move")], func: callback.Function);
            // The previous controller is removed as soon as another one is requested, not when the
            // load fails.
            Assert.Null(model.animator.controller);
            RunUntil(() => callback.ReceivedArguments == "['called', 'called']");
            Assert.Null(model.animator.controller);
            Assert.Contains("nowhere.controller", TakeProblem());
        });

    [Fact]
    public void LastRequestedControllerIsUsed() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = CreateModel<MixAnimationMecanim>();
            character.LoadAnimatorController("ready.json", callback.Function);
            // Loads the second controller in advance and holds it, so the later request is
            // completed at once while the earlier one is still pending.
            AssetOperationHandle last = AssetSystem.LoadAssetSync("last/ready.json", typeof(AnimatorControllerBase));
            character.LoadAnimatorController("last/ready.json", callback.Function);
            AnimatorControllerBase? controller = character.animator!.controller;
            Assert.True(character.isInited && controller is not null);
            // Both requests report to the script, but the late arrival of ready.json must not
            // replace the controller that was requested after it.
            RunUntil(() => callback.ReceivedArguments == "['called', 'called']");
            Assert.Same(controller, character.animator.controller);
            last.Release();

            // The template with clips is requested last and is available first.
            MixAnimationMecanim other = CreateModel<MixAnimationMecanim>();
            AssetOperationHandle[] loaded =
            [
                AssetSystem.LoadAssetSync(Role, typeof(AnimatorControllerBase)),
                AssetSystem.LoadAssetSync(ClipPath("Move"), typeof(AnimationClip)),
            ];
            // The handles above keep the role controller and the clip in memory, while assets
            // without references are dropped. This lets the request with clips overtake the one
            // for ready.json.
            AssetSystem.UnloadUnusedAssets();
            other.LoadAnimatorController("ready.json", callback.Function);
            other.CreateAnimatorController(["Move"], [ClipPath("Move")], func: callback.Function);
            RunUntil(() => callback.ReceivedArguments == "['called', 'called', 'called', 'called']");
            Assert.NotNull(other.clipOverrides!["Move"]);

            // The template is requested first and arrives last. Then it is requested again.
            other = CreateModel<MixAnimationMecanim>();
            other.CreateAnimatorController(["Move"], [ClipPath("Move")], func: callback.Function);
            other.LoadAnimatorController("last/ready.json", callback.Function);
            // The list has one comma less than calls, so five commas mean six calls: four from
            // above and two from this model.
            RunUntil(() => callback.ReceivedArguments.Count(',') == 5);
            // The controller requested last has no clip for Move, so the missing override shows
            // that it has replaced the template.
            Assert.Null(other.clipOverrides!["Move"]);
            other.CreateAnimatorController(["Move"], [ClipPath("Move")]);
            Assert.NotNull(other.clipOverrides["Move"]);
            AssetSystem.UnloadUnusedAssets();
            other.LoadAnimatorController("ready.json", callback.Function);
            other.CreateAnimatorController(["Move"], [ClipPath("Move")]);
            // The seventh call belongs to ready.json. Its script is notified although the template
            // requested afterwards stays in use.
            RunUntil(() => callback.ReceivedArguments.Count(',') == 6);
            Assert.NotNull(other.clipOverrides["Move"]);
            Array.ForEach(loaded, static load => load.Release());
        });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void DestroyedModelReleasesOnlyItsClipReferences(bool wasActive)
    {
        var (character, other) = (CreateModel<MixAnimationMecanim>(wasActive), CreateModel<MixAnimationMecanim>(wasActive));
        foreach (MixAnimationMecanim model in (MixAnimationMecanim[])[character, other])
            model.CreateAnimatorController(["Move"], [ClipPath("Move")]);
        // Starts the load of the clip, so that the first model is destroyed while its request is
        // in progress.
        AnimLoadingManager.OnUpdate();
        Engine.Object.DestroyImmediate(character.sceneObject);
        RunUntil(() => other.isInited);
        AssetProviderBase clip = AssetSystem.TryGetProvider(ClipPath("Move"))!;
        // Two models requested the clip. The destroyed one must return its own reference and leave
        // that of the other.
        Assert.Equal(1, clip.RefCount);
        SceneObject copy = Engine.Object.Instantiate(other.sceneObject);
        Engine.Object.DestroyImmediate(other.sceneObject);
        // The copy holds no reference of its own, so the count drops to zero with its source.
        Assert.Equal(0, clip.RefCount);
        AssetSystem.UpdatePoll();
        AssetSystem.UnloadUnusedAssets();
        Frame.Run(0.0);
        var controller = (AnimatorOverrideController)copy.GetComponent<Animator>()!.controller!;
        // The copy still uses the clip through its controller. Unloading assets that have no
        // references must therefore not destroy the clip itself.
        Assert.Contains(controller.GetOverrides(), clip => clip.original.name == "Move" && clip.replacement.Exists());
    }

    static string ClipPath(string state) => $"Assets/Package/clips/{state}/clip.json";

    /// <summary>
    /// Assigns no controller and does not call Setup, unlike Character, so the model gets its
    /// controller from the requests of the test.
    /// </summary>
    static T CreateModel<T>(bool isActive = true)
        where T : ClipLoadingDriver
    {
        var model = new SceneObject("Model", isActive);
        model.AddComponent<Animator>();
        return model.AddComponent<T>();
    }

    /// <summary>
    /// Passes the update of the loading manager along, because queued clips are not loaded without
    /// it.
    /// </summary>
    static void RunUntil(Func<bool> condition) => PackedAssets.RunUntil(condition, AnimLoadingManager.OnUpdate);
}
