using Ambrix.AssetBundles;
using Engine;
using Engine.Timelines;

namespace VoskEngine;

/// <summary>
/// Shows one character in a separate scene, in which authors preview its actions. Authoring tools provide two callbacks that
/// create the timelines, and control the model's <see cref="AnimatorViewerHelper"/>.
/// </summary>
public sealed class AnimatorViewerManager : Component
{
    const string ModelName = "ViewModel";
    const string AnimationTrackName = "animation";
    const int MaxLoads = 1000;

    /// <summary>The animator controller for the model.</summary>
    public AnimatorControllerBase? controller;

    /// <summary>The controller that was last assigned to the model.</summary>
    [NotStored]
    public AnimatorControllerBase? srcController;

    /// <summary>The object from which the model is copied.</summary>
    public SceneObject? viewModel;

    /// <summary>Whether to recreate the timeline in the next frame.</summary>
    public bool refresh;

    /// <summary>Not used by the client. Authoring tools can store an object here.</summary>
    public SceneObject? _owner;

    public AnimatorViewerHelper.HelperMode mode;

    /// <summary>Whether the main camera moves to a position from which the model is clearly visible.</summary>
    public bool autoChangeCamera = true;

    /// <summary>Not used. Stored scenes contain this field.</summary>
    public bool useNewPath = true;

    /// <summary>The function that creates the tracks of the manager's timeline for the model.</summary>
    [NotStored]
    public Action<SceneObject, TimelineDirector>? doCreateTimeline;

    /// <summary>The function that creates the tracks of the timeline on the model itself.</summary>
    [NotStored]
    public Action<SceneObject>? doCreateTimelineViewer;

    SceneObject? modelInstance;

    public static AnimatorViewerManager? GetInstance() => SceneObject.FindComponent<AnimatorViewerManager>();

    /// <summary>Gets the model in the scene, or null.</summary>
    public SceneObject? Model => modelInstance.Exists() ? modelInstance : null;

    public TimelineDirector? Director => GetComponent<TimelineDirector>();

    public override void Start()
    {
        // In the client, the asset system is already initialized.
        if (AssetSystem.BundleServices is not null)
            return;
        AssetSystem.SetResourceSimulation(true);
        AssetSystem.Initialize("Assets/Package", MaxLoads);
    }

    public override void Update()
    {
        AssetSystem.UpdatePoll();
        CheckAndInitViewModel();
    }

    public void CheckAndInitViewModel()
    {
        bool isCreated = false;
        bool needsTimeline = viewModel.Exists() && UpdateModel(viewModel, out isCreated);
        if (Model is { } model)
        {
            if (Director is null)
            {
                doCreateTimeline?.Invoke(model, AddDirector(sceneObject));
                needsTimeline = false;
            }
            if (doCreateTimeline is not null && model.GetComponent<TimelineDirector>() is null)
            {
                AddDirector(model);
                doCreateTimelineViewer?.Invoke(model);
            }
            if (needsTimeline || refresh)
                doCreateTimeline?.Invoke(model, Director!);
            if (
                Director?.asset is { } asset
                && Array.Find(asset.tracks, track => track.name == AnimationTrackName) is AnimationTrack track
                && Director.GetBinding(track.name) != model.GetComponent<Animator>()
            )
                Director.SetBinding(track.name, model.GetComponent<Animator>());
        }
        refresh = false;
    }

    /// <summary>
    /// Updates the model from its template and its controller. Returns true if the model got another controller.
    /// </summary>
    bool UpdateModel(SceneObject template, out bool isCreated)
    {
        isCreated = false;
        if (Model?.GetComponent<Animator>()?.avatar != template.GetComponent<Animator>()?.avatar)
            Destroy(modelInstance);
        if (!modelInstance.Exists())
        {
            Destroy(SceneObject.Find(ModelName));
            modelInstance = Instantiate(template);
            modelInstance.name = ModelName;
            modelInstance.GetComponent<Animator>()?.cullingMode = AnimatorCullingMode.AlwaysAnimate;
            isCreated = true;
        }
        bool hasNewController = false;
        if (controller.Exists())
        {
            MixAnimationMecanim driver = modelInstance.GetOrAddComponent<MixAnimationMecanim>();
            hasNewController =
                isCreated || controller != srcController || modelInstance.GetComponent<Animator>()?.controller is null;
            if (hasNewController)
                driver.OnAnimatorLoaded(controller as AnimatorOverrideController ?? new(controller), null, true);
            else
                driver.Setup(true);
            srcController = controller;
        }
        if (modelInstance.GetComponent<AnimatorViewerHelper>() is null)
            modelInstance.AddComponent<AnimatorViewerHelper>().mode = mode;
        return hasNewController;
    }

    /// <summary>Adds a timeline that does not start automatically.</summary>
    static TimelineDirector AddDirector(SceneObject target)
    {
        TimelineDirector director = target.AddComponent<TimelineDirector>();
        director.playOnActivation = false;
        return director;
    }
}
