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
    static readonly string[] states = [.. Enumerable.Range(1, 5).Select(i => $"State{i}"), "Move", "Dodge", "Switch", "StateHit"];

    readonly PackedAssets assets = new([
        (Role, File.ReadAllText(ContentFolder.PathOf(Role))),
        .. states.Select(state => (FileOf(state), """{"Engine.AnimationClip":{"length":0.25}}""")),
        ("Assets/Package/ready.json", $$$"""{"Engine.AnimatorOverrideController":{"controller":"{{{Role}}}"}}"""),
        ("Assets/Package/last/ready.json", $$$"""{"Engine.AnimatorOverrideController":{"controller":"{{{Role}}}"}}"""),
    ]);

    public override void Dispose()
    {
        MainThread.Claim();
        AnimLoadingManager.OnDestroy();
        assets.Dispose();
        base.Dispose();
    }

    [Fact]
    public void ACharacterIsReadyWhenAllItsClipsHaveCome() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Model<MixAnimationMecanim>();
            string[] files = [.. states.Select(FileOf)];
            hero.CreateAnimatorController(states, files, func: note.Function);
            RunUntil(() => hero.isInited);
            Assert.Equal("['called']", note.Heard);
            Assert.All(states, state => Assert.Equal(0.25f, hero.clipOverrides![state]!.length));
            Assert.Null(hero.clipOverrides!["State7"]);
            Assert.Single(hero.clipOverrides["StateHit"]!.events);
            hero.Run();
            Assert.Equal(0.25f, Assert.Single(hero.animator!.GetNextClips(0)).length);

            // Clips that are already loaded are not loaded again.
            hero.CreateAnimatorController(states[..3], files[..3], func: note.Function);
            Assert.Equal("['called', 'called']", note.Heard);

            hero.CreateAnimatorController(["State1"], files[1..2], func: note.Function);
            Assert.Equal("['called', 'called']", note.Heard);
            RunUntil(() => note.Heard == "['called', 'called', 'called']");
            Assert.Same(hero.clipOverrides["State2"], hero.clipOverrides["State1"]);
        });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void EachCallIsAnsweredInItsOrder(bool fights) =>
        WithScripts(() =>
        {
            using PyObject script = VAzaviz.MakeModule(
                "callers",
                """
                calls = []
                def first(): calls.append(1)
                def second(): calls.append(2)
                def third(): calls.append(3)
                """
            );
            MixAnimationMecanim hero = Model<MixAnimationMecanim>();
            SimpleAnimator talker = Model<SimpleAnimator>();
            PyObject?[] listeners = [script.Get("first"), script.Get("second"), script.Get("third"), null];
            foreach (var (i, listener) in listeners.Index())
                if (fights)
                    hero.CreateAnimatorController([states[i]], [FileOf(states[i])], func: listener);
                else
                    talker.CreateAnimatorController(Role, [states[i]], [FileOf(states[i])], func: listener);
            RunUntil(() => script.Get("calls").ToString() != "[]");
            Assert.Equal("[1, 2, 3]", script.Get("calls").ToString());
        });

    /// <summary>Scripts may unload all assets while a character still exists.</summary>
    [Fact]
    public void ACharacterGetsFurtherClipsAfterAllAssetsWereUnloaded() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Model<MixAnimationMecanim>();
            hero.CreateAnimatorController(["Move"], [FileOf("Move")], func: note.Function);
            RunUntil(() => note.Heard == "['called']");
            AssetSystem.ForceUnloadAllAssets();
            AssetSystem.UnloadUnusedAssets();
            hero.CreateAnimatorController(["State1", "State2"], [FileOf("State1"), FileOf("Move")], func: note.Function);
            RunUntil(() => note.Heard == "['called', 'called']");
            Assert.All(["Move", "State1", "State2"], state => Assert.Equal(0.25f, hero.clipOverrides![state]!.length));
        });

    [Fact]
    public void AClipThatIsMissingIsLeftOut() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Model<MixAnimationMecanim>();
            hero.CreateAnimatorController(["Move", "State1"], [FileOf("Move"), "nowhere.json"], func: note.Function);
            RunUntil(() => hero.isInited);
            Assert.Equal("['called']", note.Heard);
            Assert.NotNull(hero.clipOverrides!["Move"]);
            Assert.Null(hero.clipOverrides["State1"]);
            Assert.Contains("nowhere.json", TakeProblem());
        });

    [Fact]
    public void AFewClipsAreLoadedEachFrameForAllWhoWait()
    {
        for (int i = 0; i < 2; i++)
            Model<MixAnimationMecanim>().CreateAnimatorController(states, [.. states.Select(FileOf)]);
        int controller = AssetSystem.GetAllProvider().Length;
        int[] loads = new int[3];
        for (int frame = 0; frame < loads.Length; frame++)
        {
            AnimLoadingManager.OnUpdate();
            AssetProviderBase[] clips = AssetSystem.GetAllProvider().Skip(controller).ToArray();
            Assert.All(clips, clip => Assert.Equal(2, clip.RefCount));
            loads[frame] = clips.Length;
        }
        Assert.Equal([6, 9, 9], loads);
    }

    [Fact]
    public void AModelIsReportedOnceItsControllerIsInPlace() =>
        WithScripts(() =>
        {
            var note = new Note();
            SimpleAnimator model = Model<SimpleAnimator>();
            model.CreateAnimatorController(Role, [], []);
            model.CreateAnimatorController(Role, [], [], func: note.Function);
            Assert.Equal("[]", note.Heard);
            RunUntil(() => note.Heard != "[]");
            Assert.NotNull(model.animator!.controller);

            // Scripts are also notified if the controller cannot be loaded.
            model.CreateAnimatorController("nowhere.controller", ["Move"], [FileOf("Move")], func: note.Function);
            Assert.Null(model.animator.controller);
            RunUntil(() => note.Heard == "['called', 'called']");
            Assert.Null(model.animator.controller);
            Assert.Contains("nowhere.controller", TakeProblem());
        });

    [Fact]
    public void TheControllerThatWasAskedForLastStays() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Model<MixAnimationMecanim>();
            hero.LoadAnimatorController("ready.json", note.Function);
            AssetOperationHandle last = AssetSystem.LoadAssetSync("last/ready.json", typeof(AnimatorControllerBase));
            hero.LoadAnimatorController("last/ready.json", note.Function);
            AnimatorControllerBase? controller = hero.animator!.controller;
            Assert.True(hero.isInited && controller is not null);
            RunUntil(() => note.Heard == "['called', 'called']");
            Assert.Same(controller, hero.animator.controller);
            last.Release();

            // The template with clips is requested last and is available first.
            MixAnimationMecanim other = Model<MixAnimationMecanim>();
            AssetOperationHandle[] loaded =
            [
                AssetSystem.LoadAssetSync(Role, typeof(AnimatorControllerBase)),
                AssetSystem.LoadAssetSync(FileOf("Move"), typeof(AnimationClip)),
            ];
            AssetSystem.UnloadUnusedAssets();
            other.LoadAnimatorController("ready.json", note.Function);
            other.CreateAnimatorController(["Move"], [FileOf("Move")], func: note.Function);
            RunUntil(() => note.Heard == "['called', 'called', 'called', 'called']");
            Assert.NotNull(other.clipOverrides!["Move"]);

            // The template is requested first and arrives last. Then it is requested again.
            other = Model<MixAnimationMecanim>();
            other.CreateAnimatorController(["Move"], [FileOf("Move")], func: note.Function);
            other.LoadAnimatorController("last/ready.json", note.Function);
            RunUntil(() => note.Heard.Count(',') == 5);
            Assert.Null(other.clipOverrides!["Move"]);
            other.CreateAnimatorController(["Move"], [FileOf("Move")]);
            Assert.NotNull(other.clipOverrides["Move"]);
            AssetSystem.UnloadUnusedAssets();
            other.LoadAnimatorController("ready.json", note.Function);
            other.CreateAnimatorController(["Move"], [FileOf("Move")]);
            RunUntil(() => note.Heard.Count(',') == 6);
            Assert.NotNull(other.clipOverrides["Move"]);
            Array.ForEach(loaded, static load => load.Release());
        });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void AModelThatIsGoneLeavesItsClipsToOthers(bool wasActive)
    {
        var (hero, other) = (Model<MixAnimationMecanim>(wasActive), Model<MixAnimationMecanim>(wasActive));
        foreach (MixAnimationMecanim one in (MixAnimationMecanim[])[hero, other])
            one.CreateAnimatorController(["Move"], [FileOf("Move")]);
        AnimLoadingManager.OnUpdate();
        Engine.Object.DestroyImmediate(hero.sceneObject);
        RunUntil(() => other.isInited);
        AssetProviderBase clip = AssetSystem.TryGetProvider(FileOf("Move"))!;
        Assert.Equal(1, clip.RefCount);
        SceneObject copy = Engine.Object.Instantiate(other.sceneObject);
        Engine.Object.DestroyImmediate(other.sceneObject);
        Assert.Equal(0, clip.RefCount);
        AssetSystem.UpdatePoll();
        AssetSystem.UnloadUnusedAssets();
        Frame.Run(0.0);
        var played = (AnimatorOverrideController)copy.GetComponent<Animator>()!.controller!;
        Assert.Contains(played.GetOverrides(), clip => clip.original.name == "Move" && clip.replacement.Exists());
    }

    static string FileOf(string state) => $"Assets/Package/clips/{state}/clip.json";

    static T Model<T>(bool isActive = true)
        where T : ClipLoadingDriver
    {
        var model = new SceneObject("Model", isActive);
        model.AddComponent<Animator>();
        return model.AddComponent<T>();
    }

    static void RunUntil(Func<bool> condition) => PackedAssets.RunUntil(condition, AnimLoadingManager.OnUpdate);
}
