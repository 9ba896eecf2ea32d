using Ambrix.AssetBundles;
using Engine;
using Engine.Timelines;

namespace VoskEngine;

/// <summary>
/// Shows one character in a scene of its own, for authors who look at its actions. Their tools fill the timelines by the two callbacks, and
/// let the <see cref="AnimatorViewerHelper"/> of the model play.
/// </summary>
public sealed class AnimatorViewerManager : Component
{
    const string ModelName = "ViewModel";
    const string AnimationTrackName = "animation";
    const int MostLoads = 1000;

    /// <summary>What the model plays.</summary>
    public AnimatorControllerBase? controller;

    /// <summary>What it has been given last.</summary>
    [NotStored]
    public AnimatorControllerBase? srcController;

    /// <summary>The template of the model.</summary>
    public SceneObject? viewModel;

    /// <summary>Fills the timelines anew.</summary>
    public bool refresh;

    /// <summary>Free for authors.</summary>
    public SceneObject? _owner;

    public AnimatorViewerHelper.HelperMode mode;

    /// <summary>Puts the main camera where the model is seen well.</summary>
    public bool autoChangeCamera = true;

    /// <summary>Kept for stored scenes.</summary>
    public bool useNewPath = true;

    /// <summary>Fills a timeline for the model.</summary>
    [NotStored]
    public Action<SceneObject, TimelineDirector>? doCreateTimeline;

    /// <summary>Fills the model's own timeline.</summary>
    [NotStored]
    public Action<SceneObject>? doCreateTimelineViewer;

    SceneObject? _modelViewer;

    public static AnimatorViewerManager? GetInstance() => SceneObject.FindComponent<AnimatorViewerManager>();

    /// <summary>The model in the scene.</summary>
    public SceneObject? Model => _modelViewer.Exists() ? _modelViewer : null;

    public TimelineDirector? Director => GetComponent<TimelineDirector>();

    public override void Start()
    {
        // In the client the assets are there already.
        if (AssetSystem.BundleServices is not null)
            return;
        AssetSystem.SetResourceSimulation(true);
        AssetSystem.Initialize("Assets/Package", MostLoads);
    }

    public override void Update()
    {
        AssetSystem.UpdatePoll();
        CheckAndInitViewModel();
    }

    public void CheckAndInitViewModel()
    {
        bool isCreated = false;
        bool needsTimeline = viewModel.Exists() && FollowTemplate(viewModel, out isCreated);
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

    /// <summary>Makes the model as its template and its controller say; true when it plays something new.</summary>
    bool FollowTemplate(SceneObject template, out bool isCreated)
    {
        isCreated = false;
        if (Model?.GetComponent<Animator>()?.avatar != template.GetComponent<Animator>()?.avatar)
            Destroy(_modelViewer);
        if (!_modelViewer.Exists())
        {
            Destroy(SceneObject.Find(ModelName));
            _modelViewer = Instantiate(template);
            _modelViewer.name = ModelName;
            _modelViewer.GetComponent<Animator>()?.cullingMode = AnimatorCullingMode.AlwaysAnimate;
            isCreated = true;
        }
        bool isNew = false;
        if (controller.Exists())
        {
            MixAnimationMecanim driver = _modelViewer.GetOrAddComponent<MixAnimationMecanim>();
            isNew = isCreated || controller != srcController || _modelViewer.GetComponent<Animator>()?.controller is null;
            if (isNew)
                driver.OnAnimatorLoaded(controller as AnimatorOverrideController ?? new(controller), null, true);
            else
                driver.Setup(true);
            srcController = controller;
        }
        if (_modelViewer.GetComponent<AnimatorViewerHelper>() is null)
            _modelViewer.AddComponent<AnimatorViewerHelper>().mode = mode;
        return isNew;
    }

    /// <summary>It plays when its tool says so.</summary>
    static TimelineDirector AddDirector(SceneObject to)
    {
        TimelineDirector director = to.AddComponent<TimelineDirector>();
        director.playOnActivation = false;
        return director;
    }
}
