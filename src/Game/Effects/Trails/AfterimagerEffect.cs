using System.Runtime.InteropServices;
using Engine;

namespace VoskEngine;

/// <summary>Leaves still pictures of a figure behind where it has been, which fade out.</summary>
public sealed class AfterimagerEffect : Component
{
    /// <summary>New pictures are taken.</summary>
    public bool enableEffect;

    /// <summary>What the pictures are drawn with, each with a copy of its own whose "_Opacity" falls.</summary>
    public Material? effectMaterial;

    /// <summary>Seconds from one picture to the next.</summary>
    public float intervalTime = 0.2f;

    /// <summary>Seconds before a picture begins to fade.</summary>
    public float lifeTime = 0.5f;

    /// <summary>Seconds in which it fades.</summary>
    public float fadeTime = 0.3f;

    readonly List<AfterImageEffectItem> effectItems = [];
    SkinnedMeshRenderer[] skinnedMeshes = [];
    float updateTime;

    public override void Start()
    {
        skinnedMeshes = sceneObject.GetComponentsInChildren<SkinnedMeshRenderer>();
        enabled = skinnedMeshes.Length > 0;
    }

    /// <summary>Takes a picture of each skinned mesh as it is now.</summary>
    public void CreateEffect()
    {
        if (!effectMaterial.Exists())
            return;
        foreach (SkinnedMeshRenderer skinned in skinnedMeshes)
        {
            if (!skinned.Exists())
                continue;
            var mesh = new Mesh();
            skinned.BakeMesh(mesh);
            var place = Matrix4x4.TRS(skinned.transform.position, skinned.transform.rotation, Vector3.one);
            effectItems.Add(new(mesh, place, new(effectMaterial)));
        }
    }

    public override void LateUpdate()
    {
        if (enableEffect)
        {
            updateTime += Time.deltaTime;
            if (updateTime > intervalTime)
            {
                updateTime -= intervalTime;
                CreateEffect();
            }
        }
        foreach (AfterImageEffectItem item in CollectionsMarshal.AsSpan(effectItems))
            item.Update(Time.deltaTime, lifeTime, 1f / fadeTime);
        int faded = effectItems.FindIndex(item => item.isValid);
        effectItems.RemoveRange(0, faded < 0 ? effectItems.Count : faded);
        foreach (AfterImageEffectItem item in CollectionsMarshal.AsSpan(effectItems))
            item.Draw(sceneObject.layer);
    }

    public override void OnDestroy()
    {
        foreach (AfterImageEffectItem item in effectItems)
            item.Free();
        effectItems.Clear();
    }
}
