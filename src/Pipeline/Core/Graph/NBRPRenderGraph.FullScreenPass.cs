using Engine;

namespace NimbraRenderer;

// Passes that only draw a full-screen triangle with one material.
public partial class NBRPRenderGraph
{
    static readonly SetUpFunc<FullScreenData> setUpFullScreen = static (ctx, ref data) =>
    {
        data.param.ConfigInput(ctx);
        ctx.pass.OutputTextureAsColor(
            data.output,
            data.needLoadRT ? LoadStoreActionType.LoadLoad : LoadStoreActionType.LoadDontCare,
            LoadStoreActionType.StoreStore
        );
    };

    static readonly RenderFunc<FullScreenData> renderFullScreen = static (ctx, ref data) =>
    {
        data.param.Handle(ctx);
        ctx.Blit(data.output, data.material, data.passNum);
    };

    // Parameter sets are returned to the pool at the end of the frame, because a culled pass never uses its set.
    readonly List<Params> fullScreenParams = [];

    /// <summary>Adds a pass that draws a material over the entire output.</summary>
    /// <param name="param">The textures and values that the material reads. The caller fills the set.</param>
    /// <param name="needLoadRT">Whether the previous content of the output is kept and drawn over.</param>
    public NBRPRenderPass AddFullScreenPass(
        string name,
        int inject,
        Material material,
        int passNum,
        ResourceProxy output,
        out Params param,
        bool needLoadRT = false
    )
    {
        fullScreenParams.Add(param = GetParam());
        NBRPRenderPass<FullScreenData> pass = AddRenderPassBase<FullScreenData>(name, inject);
        pass.m_passData = new(param, needLoadRT, output, material, passNum);
        pass.setUpFunc = setUpFullScreen;
        pass.renderFunc = renderFullScreen;
        return pass;
    }

    /// <summary>Adds a pass that draws a material over the entire output. The material reads the input as "_SourceTex".</summary>
    public NBRPRenderPass AddFullScreenPass(
        string name,
        int inject,
        Material material,
        int passNum,
        ResourceProxy output,
        ResourceProxy input,
        bool needLoadRT = false
    )
    {
        NBRPRenderPass pass = AddFullScreenPass(name, inject, material, passNum, output, out Params param, needLoadRT);
        param.Add(InputIDConst.SourceTexture, input);
        return pass;
    }

    void ReturnParams()
    {
        foreach (Params param in fullScreenParams)
            NBRPObjectPool<Params>.Return(param);
        fullScreenParams.Clear();
    }

    readonly record struct FullScreenData(Params param, bool needLoadRT, ResourceProxy output, Material material, int passNum);
}
