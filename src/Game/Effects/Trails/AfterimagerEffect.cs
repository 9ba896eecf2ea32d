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
    float updateTime;

    public override void Start() => enabled = sceneObject.GetComponentsInChildren<SkinnedMeshRenderer>().Length > 0;

    /// <summary>Takes a picture of each skinned mesh that is shown, as it is now.</summary>
    public void CreateEffect()
    {
        if (!effectMaterial.Exists())
            return;
        // Figures change their dress.
        foreach (SkinnedMeshRenderer skinned in sceneObject.GetComponentsInChildren<SkinnedMeshRenderer>())
        {
            if (!skinned.enabled)
                continue;
            var mesh = new Mesh();
            skinned.BakeSeenMesh(mesh);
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
                // After long frames there is no more to make up for than one picture.
                updateTime = Math.Min(updateTime - intervalTime, intervalTime);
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

    /// <summary>A figure that comes back would find itself where it was before.</summary>
    public override void OnDisable()
    {
        foreach (AfterImageEffectItem item in effectItems)
            item.Free();
        effectItems.Clear();
    }
}
