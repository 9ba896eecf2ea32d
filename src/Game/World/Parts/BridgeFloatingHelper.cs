using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// A bridge of stones that rise when the player comes near and sink afterwards. Scripts set the position of the player.
/// </summary>
[ScriptApi]
public sealed class BridgeFloatingHelper : Component
{
    [NotStored]
    public StoneFloatingHelper[] stones = [];

    /// <summary>Whether each stone is down and can rise.</summary>
    [NotStored]
    public List<bool> mark = [];
    public float speed = 1f;
    public Vector3 playerPos;

    /// <summary>The distance to the player at which a stone rises.</summary>
    public float distance = 20f;

    public override void OnCreate()
    {
        if (HotFix.Replaces(868, this))
            return;
        stones = sceneObject.GetComponentsInChildren<StoneFloatingHelper>();
        mark = [.. stones.Select(_ => true)];
    }

    public override void Update()
    {
        if (HotFix.Replaces(869, this))
            return;
        // Scripts may set only the stones.
        while (mark.Count < stones.Length)
            mark.Add(true);
        for (int i = 0; i < stones.Length; i++)
        {
            if (!stones[i].Exists())
                continue;
            // Cancel earlier requests, because the player may have turned back.
            stones[i].CancelQueued();
            float playerDistance = Vector3.Distance(playerPos, stones[i].transform.position);
            if (playerDistance < distance && (mark[i] || stones[i].decline))
                mark[i] = !stones[i].RiseStone();
            else if (playerDistance > distance && (!mark[i] || stones[i].rise))
                mark[i] = stones[i].DeclineStone();
        }
    }
}
