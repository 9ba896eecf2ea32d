using Engine;

namespace NimbraRenderer;

// Passes that only draw one material over a texture.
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

    // They go back with the frame: a pass that is culled never uses its set.
    readonly List<Params> fullScreenParams = [];

    /// <summary>Adds a pass that draws the material over the whole output.</summary>
    /// <param name="param">To be filled by the caller with what the material reads.</param>
    /// <param name="needLoadRT">Keep what the output holds and draw over it.</param>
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

    /// <summary>The same with one input, which the material reads as "_SourceTex".</summary>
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
