/*
 * Start builds a panel whose buttons grow, shrink or alter the shared list of characters, while
 * Update records frame times and refreshes the statistics. Two kinds of characters are handled,
 * and isAnimationInstance, which Inc sets from the template, selects the path: through the vertex
 * caches of AnimationInstanceMgr or through each character's SkinnedMeshRenderer. A triCount of
 * zero means that the triangles are not counted yet, so ChangeModel resets it and Update counts
 * again once characters exist.
 */
using System.Globalization;
using Engine;
using Engine.UI;
using VoskEngine;
using VoskPallad;
using Random = Engine.Random;

/// <summary>
/// Measures the performance of crowds. Buttons add and remove characters, and change their models and animations.
/// </summary>
public sealed class AnimationTest : Component
{
    const int fpsHistoryLen = 10;
    const int AddCount = 50;
    const int RemoveCount = 10;
    const int ScreenHeight = 480;
    const float AnimationChangeProbability = 0.001f;
    const string Keyword = "ShaderTest";

    /// <summary>
    /// SimplifyMeshes steps through these limits. The first press uses 1000, and the sixth returns
    /// to -1.
    /// </summary>
    static readonly int[] meshMaxPriCount = [-1, 1000, 500, 300, 200, 100];

    readonly List<SceneObject> players = [];
    readonly float[] fpsHistory = new float[fpsHistoryLen];
    readonly MeshReducer meshReducer = new();
    SceneObject? proto;
    ToolPanel? panel;
    Label? statisticsLabel;
    int protoIndex;
    /// <summary>
    /// Starts at -1 so that the first Update writes entry 0.
    /// </summary>
    int fpsIndex = -1;
    int meshLimitIndex;
    int triCount;

    /// <summary>Whether the current template has an <see cref="AnimationInstance"/>.</summary>
    bool isAnimationInstance = true;

    /// <summary>The objects from which characters can be copied.</summary>
    public List<SceneObject> protos = [];
    public bool enableShadow = true;

    /// <summary>Whether changing the model removes all existing characters.</summary>
    public bool clearModel = true;

    public override void Start()
    {
        proto = protos.FirstOrDefault();
        AnimationInstanceMgr.Instance.drawShadow = enableShadow;
        Application.targetFrameRate = 60;
        // Keeps the aspect ratio: 1920 x 1080 becomes 853 x 480. Without the cast to float, 480 /
        // 1080 would be the integer 0.
        if (Screen.height > 0)
            Screen.SetResolution(
                (int)MathF.Round((float)ScreenHeight / Screen.height * Screen.width),
                ScreenHeight,
                fullScreen: true
            );
        panel = new();
        statisticsLabel = panel.AddText(new(50f, 50f, 200f, 20f));
        AddButton(0, "Inc", Inc);
        AddButton(1, "Dec", Dec);
        for (int i = 0; i < protos.Count; i++)
        {
            // Each callback needs its own copy, because the lambdas would share i and see its
            // value after the loop, protos.Count.
            int index = i;
            panel.AddButton(new(220f, 100f + 50f * i, 100f, 50f), $"ChangeModel {i}", () => ChangeModel(index));
        }
        AddButton(3, "ChangeAnim", ChangeAnim);
        AddButton(4, "SwitchMode", () => clearModel = !clearModel);
        AddButton(5, "simple mesh", SimplifyMeshes);
        AddButton(6, "Enable ShaderTest", ToggleKeyword);
    }

    public override void Update()
    {
        // The history is a ring: after index 9, index 0 is overwritten. Unscaled time keeps the
        // rate independent of the game's time scale.
        fpsIndex = (fpsIndex + 1) % fpsHistoryLen;
        fpsHistory[fpsIndex] = Time.unscaledDeltaTime;
        if (isAnimationInstance)
            foreach (SceneObject player in players)
                if (Random.value < AnimationChangeProbability && player.GetComponent<AnimationInstance>() is { } instance)
                    Play(instance, Random.Range(0, instance.GetAnimationCount()));
        if (players.Count > 0 && triCount == 0)
            triCount = AnimationInstanceMgr.Instance.GetVertexCachePool().Values.Sum(cache => GetTriangleCount(cache.mesh));
        // Ten frames of 0.02 s give a rate of 50. Entries not yet written count as zero, so the
        // rate settles after ten frames.
        float average = fpsHistory.Average();
        int rate = average > 0f ? (int)(1f / average) : 0;
        // The product is computed as long because it can exceed the range of int. For example,
        // 20,000 triangles and 150 characters are shown as 3000k.
        long totalTriangles = (long)triCount * players.Count / 1000;
        statisticsLabel!.text = string.Create(
            CultureInfo.InvariantCulture,
            $"({players.Count} {rate} {triCount} {totalTriangles}k) {Time.timeSinceSceneLoad:F1}"
        );
    }

    public override void OnDestroy() => panel?.Remove();

    void AddButton(int column, string text, Action onClick) =>
        panel!.AddButton(new(110f * column, 100f, 100f, 100f), text, onClick);

    void Inc()
    {
        if (!proto.Exists())
            return;
        isAnimationInstance = proto.GetComponent<AnimationInstance>() is not null;
        for (int i = 0; i < AddCount; i++)
        {
            Vector3 position = new(Random.Range(-10, 10), 0f, Random.Range(-10, 10));
            SceneObject player = Instantiate(proto, position, Quaternion.identity);
            if (player.GetComponent<AnimationInstance>() is { } instance)
                instance.bonePerVertex = 2;
            player.SetActive(true);
            players.Add(player);
        }
    }

    void Dec() => Remove(RemoveCount);

    void Remove(int count)
    {
        // With 50 characters and a count of 10, those at indexes 40 to 49 are destroyed. A count
        // above the list's size removes them all.
        int remaining = Math.Max(players.Count - count, 0);
        foreach (SceneObject player in players[remaining..])
            Destroy(player);
        players.RemoveRange(remaining, players.Count - remaining);
    }

    void ChangeModel(int index)
    {
        if (index == protoIndex)
            return;
        // If clearModel is off, the old characters stay and mix with those of the new model.
        if (clearModel)
            Remove(players.Count);
        (protoIndex, proto, triCount) = (index, protos[index], 0);
    }

    void ChangeAnim()
    {
        if (isAnimationInstance)
            foreach (AnimationInstance instance in SceneObject.FindComponents<AnimationInstance>())
                Play(instance, (instance.aniIndex + 1) % Math.Max(instance.GetAnimationCount(), 1));
    }

    static void Play(AnimationInstance instance, int animation)
    {
        if (instance.GetAnimationCount() == 0)
            return;
        instance.PlayAnimation(animation);
        instance.Mode = 2; // Plays the animation from the start in a loop.
    }

    void SimplifyMeshes()
    {
        meshLimitIndex = (meshLimitIndex + 1) % meshMaxPriCount.Length;
        int limit = meshMaxPriCount[meshLimitIndex];
        // Characters drawn from a vertex cache change together when its mesh is replaced; the
        // others need a new mesh one by one.
        if (isAnimationInstance)
            foreach (VertexCache cache in AnimationInstanceMgr.Instance.GetVertexCachePool().Values)
                triCount = GetTriangleCount(cache.mesh = meshReducer.Reduce(cache.mesh, limit));
        else
            foreach (SceneObject player in players)
                if (player.GetComponentInChildren<SkinnedMeshRenderer>() is { sharedMesh: { } mesh } skin)
                    triCount = GetTriangleCount(skin.sharedMesh = meshReducer.Reduce(mesh, limit));
        meshReducer.EndPass();
    }

    /// <summary>
    /// The array holds three indices per triangle, so 36 entries are 12 triangles.
    /// </summary>
    static int GetTriangleCount(Mesh mesh) => mesh.triangles.Length / 3;

    static void ToggleKeyword()
    {
        // OfType skips null materials. The new state is the opposite of the material's own current
        // one, not of a common flag.
        foreach (VertexCache cache in AnimationInstanceMgr.Instance.GetVertexCachePool().Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
        foreach (Material material in block.packageList.SelectMany(packages => packages.material).OfType<Material>())
            material.SetKeyword(Keyword, !material.IsKeywordEnabled(Keyword));
    }
}
