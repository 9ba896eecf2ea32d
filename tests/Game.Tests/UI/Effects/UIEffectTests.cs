/*
 * Tests effects that change the mesh or the material of UI elements. The perspective effect is
 * checked by calling ModifyMesh directly with numbers, and by comparing a drawn frame with a
 * reference image. The material helpers are checked for values that stay separate per element
 * although they start from one shared material. The pool behind UIMaterialCachePoolMgr is checked
 * for reuse of returned materials.
 */
using Engine;
using Engine.UI;
using EngineTests.Rendering;
using UITest;
using VoskPallad;

namespace GameTests.Effects;

public sealed class UIEffectTests : GameTests.UITest
{
    [Fact]
    public void PerspectiveScalesElementByDepth()
    {
        Image image = Add<Image>(0f, 0f, 40f, 20f);
        image.rectTransform.pivot = Vector2.zero;
        image.color = new(1f, 0.5f, 0f);
        UIPerspective effect = image.sceneObject.AddComponent<UIPerspective>();
        image.transform.position = new(0f, 0f, 1000f);
        var mesh = new MeshBuilder();
        effect.ModifyMesh(mesh);
        // Sixteen vertices and 24 indices are four quads, so by default the element is split into
        // 2 x 2 cells. Vertex 14 is the far corner of the last quad.
        Assert.Equal((16, 24), (mesh.vertexCount, mesh.indexCount));
        AssertNear(new(-40f, -20f, 0f), mesh.GetVertex(0).position);
        AssertNear(new(40f, 20f, 0f), mesh.GetVertex(14).position);
        // In a window of half the size, all lengths are halved, including the depth.
        canvas.referenceSize = new(2 * Width, 2 * Height);
        // Twice the reference size halves the canvas scale, so a depth of 500 must give the same
        // corner as 1000 did before.
        image.transform.position = new(0f, 0f, 500f);
        effect.ModifyMesh(mesh);
        AssertNear(new(40f, 20f, 0f), mesh.GetVertex(14).position);
        // The colour is packed as alpha, blue, green, red: the green value 0.5 becomes 0x80 and
        // the red value 1 becomes 0xFF.
        Assert.Equal((new Vector4(1f, 1f, 0f, 0f), 0xFF0080FFu), (mesh.GetVertex(14).uv0, mesh.GetVertex(14).color));

        // The sprite is only a part of its texture.
        image.sprite = new(new(80, 40), new(20f, 10f, 40f, 20f), Vector2.zero);
        // One cell gives four vertices although the mesh held 16 before, so ModifyMesh replaces
        // the contents. The first texture coordinate is 20 / 80 = 0.25 and 10 / 40 = 0.25.
        effect.subdivision = 1;
        effect.ModifyMesh(mesh);
        Assert.Equal((4, new Vector4(0.25f, 0.25f, 0f, 0f)), (mesh.vertexCount, mesh.GetVertex(0).uv0));
        // Zero cells must leave an empty mesh instead of failing.
        effect.subdivision = 0;
        effect.ModifyMesh(mesh);
        Assert.Equal(0, mesh.vertexCount);
    }

    [Fact]
    public void TiltedElementsMatchReferenceImage()
    {
        var texture = new Texture2D(64, 64);
        // Draws a chessboard of 8 x 8 pixel cells. For example, pixel 520 is in column 8 of row 8,
        // so its cell is (1, 1), and the even sum makes it white.
        texture.SetPixels([.. Enumerable.Range(0, 4096).Select(i => (i % 64 / 8 + i / 512) % 2 == 0 ? Color.white : Color.red)]);
        texture.Apply();
        Image image = Add<Image>(-50f, 0f, 90f, 90f);
        image.sprite = new(texture, new(0f, 0f, 64f, 64f), Vector2.zero);
        Label label = Add<Label>(65f, 0f, 110f, 40f);
        (label.text, label.fontSize) = ("Slanted", 30f);
        foreach (Graphic element in (Graphic[])[image, label])
        {
            UIPerspective effect = element.sceneObject.AddComponent<UIPerspective>();
            (effect.subdivision, effect.perspectiveScale) = (8, 0.008f);
            element.transform.localEulerAngles = new(0f, 50f, 0f);
        }
        Reference.Check(DrawFrame(), "Perspective");
    }

    [Fact]
    public void ElementsHaveSeparateMaterialValues()
    {
        var sharedMaterial = new Material(Shader.Find("UI/vx_common")!);
        sharedMaterial.SetTexture("_DissolveTex", CreateGradient());
        sharedMaterial.SetTexture("_FlowTex", CreateGradient());
        UIShaderParamHelper_vx_common_shader[] helpers =
        [
            .. Enumerable
                .Range(0, 3)
                .Select(i => AddHelper(i == 2 ? Add<Label>(80f, 0f, 70f, 70f) : Add<Image>(i * 80f - 80f, 0f, 70f, 70f))),
        ];
        ((Label)helpers[2].graphic!).text = "gold";
        helpers[0].EmissionGain = 1f;
        helpers[1].DissIntensity = 0.5f;
        helpers[1].DissEdgeRange = 0.2f;
        helpers[1].DissolveColor = Color.green;
        Reference.Check(DrawFrame(), "CommonEffect");
        // The values set through the helper must arrive in the material of this element, while the
        // shared material keeps its intensity of 0.
        Material elementMaterial = helpers[1].GetMaterial()!;
        Assert.Equal(
            (helpers[1].material, 0.5f, Color.green),
            (elementMaterial, elementMaterial.GetFloat("_DissIntensity"), elementMaterial.GetColor("_DissolveEdgeColor"))
        );
        Assert.False(sharedMaterial.HasFloat("_Nothing") || sharedMaterial.GetFloat("_DissIntensity") != 0f);

        // The helper owns its material, so destroying the helper must destroy the material too.
        Engine.Object.DestroyImmediate(helpers[1]);
        Assert.False(elementMaterial.Exists());
        // The helper has no effect on an element that is neither an image nor a label.
        AddHelper(Add<RawImage>(0f, 70f, 10f, 10f));
        DrawFrame();

        UIShaderParamHelper_vx_common_shader AddHelper(Graphic element)
        {
            // The element is inactive while the component is added, so the shared material and the
            // tint are set before the component is enabled.
            element.sceneObject.SetActive(false);
            var helper = element.sceneObject.AddComponent<UIShaderParamHelper_vx_common_shader>();
            (helper.UIMaterial, helper.TintColor) = (sharedMaterial, new(0.9f, 0.6f, 0.2f));
            element.sceneObject.SetActive(true);
            return helper;
        }
    }

    [Fact]
    public void ReturnedMaterialIsReused()
    {
        var source = new Material(Shader.Find("UI/Default")!);
        source.SetFloat("_Value", 1f);
        Material first = UIMaterialCachePoolMgr.Borrow(source)!,
            second = UIMaterialCachePoolMgr.Borrow(source)!;
        Assert.NotSame(first, second);
        UIMaterialCachePoolMgr.Return(first);
        // The source changes while the material is in the pool. Borrowing must copy the new value
        // 2 into the reused material, whereas the one still borrowed keeps 1.
        source.SetFloat("_Value", 2f);
        Assert.Same(first, UIMaterialCachePoolMgr.Borrow(source));
        Assert.Equal((2f, 1f), (first.GetFloat("_Value"), second.GetFloat("_Value")));
        UIMaterialCachePoolMgr.Return(first);
        // A material can be destroyed after its return. The pool must then hand out one that still
        // exists.
        Engine.Object.DestroyImmediate(first);
        Assert.True(UIMaterialCachePoolMgr.Borrow(source).Exists());
    }

    static Texture2D CreateGradient()
    {
        var texture = new Texture2D(64, 1, GraphicsFormat.R8G8B8A8_UNorm);
        // Dividing by 63 rather than 64 makes the last pixel reach exactly 1.
        texture.SetPixels([.. Enumerable.Range(0, 64).Select(i => new Color(i / 63f, i / 63f, i / 63f))]);
        texture.Apply();
        return texture;
    }
}
