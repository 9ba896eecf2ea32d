/*
 * Checks the viewer's model, its events and its attack switches. The constructor builds a
 * character, keeps its scene object as an inactive template and hands the template and its
 * controller to an AnimatorViewerManager. A test then lets CheckAndInitViewModel create the model,
 * either directly or through CreateHelper, and drives the helper on that model. The model is
 * separate from the template, so the template can be switched off while the model plays.
 */
using Ambrix.AssetBundles;
using Engine;
using Engine.Timelines;
using Tests;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>Tests the viewer with which authors inspect the actions of a character.</summary>
public sealed class ActionViewerTests : CharacterTest
{
    readonly AnimatorViewerManager manager;
    readonly SceneObject template;

    public ActionViewerTests()
    {
        MixAnimationMecanim hero = Character("StartPose", "Move", "Atk1LoopEnd", "Atk2Loop", "Atk2LoopEnd", "Atk3LoopEnd");
        template = hero.sceneObject;
        manager = new SceneObject("Viewer").AddComponent<AnimatorViewerManager>();
        manager.controller = hero.animator!.controller;
        manager.viewModel = template;
        template.SetActive(false);
        // Destroys the driver component but not its scene object, which stays in use as the
        // template.
        Engine.Object.Destroy(hero);
    }

    [Fact]
    public void ModelIsRecreatedWhenManagerSettingsChange()
    {
        var createdDirectors = new List<TimelineDirector>();
        manager.doCreateTimeline = (_, director) =>
        {
            createdDirectors.Add(director);
            director.asset = new() { tracks = [new AnimationTrack { name = "animation" }] };
        };
        template.SetActive(true);
        manager.CheckAndInitViewModel();
        SceneObject model = manager.Model!;
        Assert.Equal(("ViewModel", manager.Director), (model.name, Assert.Single(createdDirectors)));
        Assert.Equal(model.GetComponent<Animator>(), manager.Director!.GetBinding("animation"));
        Assert.NotNull(model.GetComponent<TimelineDirector>());
        // Nothing has changed since the last call, so the same model and the single director must
        // be kept.
        manager.CheckAndInitViewModel();
        Assert.Equal((model, 1), (manager.Model, createdDirectors.Count));
        manager.refresh = true;
        manager.CheckAndInitViewModel();
        Assert.Equal(2, createdDirectors.Count);
        // Any avatar that differs from the previous one will do here. The change alone, without
        // refresh, must lead to a new model.
        template.GetComponent<Animator>()!.avatar = new AnimationClip();
        manager.CheckAndInitViewModel();
        Assert.NotEqual(model, manager.Model);
    }

    [Fact]
    public void ActionRaisesEventsOnceAndRepeats()
    {
        AnimatorViewerHelper helper = CreateHelper(AnimatorViewerHelper.HelperMode.Spell);
        using var log = new LogCapture();
        // Two events share the time 0.25. The one named "end" comes first and stops the action, so
        // "never" must not appear in the log.
        List<AnimClipInfo> events =
        [
            new() { funcName = "first" },
            new() { funcName = "second", start = 2 * (float)Step }, // at the time of a frame
            new() { funcName = "end", start = 0.25f },
            new() { funcName = "never", start = 0.25f },
        ];
        helper.PlayAction("Atk-1", events, null, true, -1);
        Assert.True(helper.GetComponent<MixAnimationMecanim>()!.inSpell);
        // The clip lasts 0.5 seconds, so 0.7 seconds reach into the repetition, which logs the
        // name of the action again.
        Run(0.7);
        IEnumerable<string> loggedEvents = log
            .All.Where(text =>
                text.StartsWith("----------", StringComparison.Ordinal) || text.StartsWith("+++", StringComparison.Ordinal)
            )
            .Select(text => text.Trim('-', '+'));
        // Trim removes the markers at both ends but keeps the dash inside "Atk-1".
        Assert.Equal(["Atk-1", "first", "second", "end", "Atk-1"], loggedEvents.Take(5));
    }

    [Fact]
    public void SpellSwitchPlaysVariantsInOrder()
    {
        AnimatorViewerHelper helper = CreateHelper(AnimatorViewerHelper.HelperMode.Generic);
        MixAnimationMecanim driver = helper.GetComponent<MixAnimationMecanim>()!;
        helper.isBattle = true;
        var playedVariants = new List<int>();
        for (int i = 0; i < 5; i++)
        {
            if (i == 3)
                helper.seqs = [3, 1];
            helper.atk = true;
            helper.UpdateState(null!, helper);
            playedVariants.Add(driver.animator!.GetInteger("actionSelect"));
            // The looping variant keeps its switch on.
            Assert.Equal(playedVariants[^1] == 2, helper.atk);
            // Variant 2 leaves the switch on, so it is turned off and processed here before the
            // next pass can start another attack.
            helper.atk = false;
            helper.UpdateState(null!, helper);
        }
        Assert.Equal([1, 2, 3, 3, 1], playedVariants);
        driver.ClearSpellState();
    }

    /// <summary>The viewer loads assets without an asset system of the game, so the test disposes of them.</summary>
    public override void Dispose()
    {
        base.Dispose();
        AssetSystem.Dispose();
    }

    AnimatorViewerHelper CreateHelper(AnimatorViewerHelper.HelperMode mode)
    {
        // The mode must be set before the model is created. The template is active only during the
        // creation, so that the model starts active and the template does not play beside it.
        manager.mode = mode;
        template.SetActive(true);
        manager.CheckAndInitViewModel();
        template.SetActive(false);
        return manager.Model!.GetComponent<AnimatorViewerHelper>()!;
    }
}
