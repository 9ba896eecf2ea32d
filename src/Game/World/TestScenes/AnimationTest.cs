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
    const int Added = 50;
    const int Removed = 10;
    const int ScreenHeight = 480;
    const float ChangeOfMind = 0.001f;
    const string Keyword = "ShaderTest";

    static readonly int[] meshMaxPriCount = [-1, 1000, 500, 300, 200, 100];

    readonly List<SceneObject> players = [];
    readonly float[] fpsHistory = new float[fpsHistoryLen];
    readonly MeshCut meshes = new();
    SceneObject? proto;
    ToolPanel? panel;
    Label? figures;
    int protoIndex;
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
        if (Screen.height > 0)
            Screen.SetResolution(
                (int)MathF.Round((float)ScreenHeight / Screen.height * Screen.width),
                ScreenHeight,
                fullScreen: true
            );
        panel = new();
        figures = panel.AddText(new(50f, 50f, 200f, 20f));
        AddButton(0, "Inc", Inc);
        AddButton(1, "Dec", Dec);
        for (int i = 0; i < protos.Count; i++)
        {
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
        fpsIndex = (fpsIndex + 1) % fpsHistoryLen;
        fpsHistory[fpsIndex] = Time.unscaledDeltaTime;
        if (isAnimationInstance)
            foreach (SceneObject player in players)
                if (Random.value < ChangeOfMind && player.GetComponent<AnimationInstance>() is { } instance)
                    Play(instance, Random.Range(0, instance.GetAnimationCount()));
        if (players.Count > 0 && triCount == 0)
            triCount = AnimationInstanceMgr.Instance.GetVertexCachePool().Values.Sum(cache => TrianglesOf(cache.mesh));
        float average = fpsHistory.Average();
        int rate = average > 0f ? (int)(1f / average) : 0;
        long all = (long)triCount * players.Count / 1000;
        figures!.text = string.Create(
            CultureInfo.InvariantCulture,
            $"({players.Count} {rate} {triCount} {all}k) {Time.timeSinceSceneLoad:F1}"
        );
    }

    public override void OnDestroy() => panel?.Remove();

    void AddButton(int place, string text, Action pressed) =>
        panel!.AddButton(new(110f * place, 100f, 100f, 100f), text, pressed);

    void Inc()
    {
        if (!proto.Exists())
            return;
        isAnimationInstance = proto.GetComponent<AnimationInstance>() is not null;
        for (int i = 0; i < Added; i++)
        {
            Vector3 place = new(Random.Range(-10, 10), 0f, Random.Range(-10, 10));
            SceneObject player = Instantiate(proto, place, Quaternion.identity);
            if (player.GetComponent<AnimationInstance>() is { } instance)
                instance.bonePerVertex = 2;
            player.SetActive(true);
            players.Add(player);
        }
    }

    void Dec() => Remove(Removed);

    void Remove(int count)
    {
        int left = Math.Max(players.Count - count, 0);
        foreach (SceneObject player in players[left..])
            Destroy(player);
        players.RemoveRange(left, players.Count - left);
    }

    void ChangeModel(int index)
    {
        if (index == protoIndex)
            return;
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
        if (isAnimationInstance)
            foreach (VertexCache cache in AnimationInstanceMgr.Instance.GetVertexCachePool().Values)
                triCount = TrianglesOf(cache.mesh = meshes.Cut(cache.mesh, limit));
        else
            foreach (SceneObject player in players)
                if (player.GetComponentInChildren<SkinnedMeshRenderer>() is { sharedMesh: { } mesh } skin)
                    triCount = TrianglesOf(skin.sharedMesh = meshes.Cut(mesh, limit));
        meshes.End();
    }

    static int TrianglesOf(Mesh mesh) => mesh.triangles.Length / 3;

    static void ToggleKeyword()
    {
        foreach (VertexCache cache in AnimationInstanceMgr.Instance.GetVertexCachePool().Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
        foreach (Material material in block.packageList.SelectMany(packages => packages.material).OfType<Material>())
            material.SetKeyword(Keyword, !material.IsKeywordEnabled(Keyword));
    }
}
