using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// What features use: passes, textures and buffers, questions about the frame.
public partial class NBRPRenderGraph
{
    int tempCount;

    /// <summary>
    /// Adds a pass to this frame. Set its two functions on the builder and dispose that; the set-up functions of all passes
    /// run when every feature has added its own.
    /// </summary>
    public NBRPRenderPassBuilder AddRenderPass<TData>(string passName, InjectPoint injectPoint)
        where TData : struct => AddRenderPass<TData>(passName, (int)injectPoint);

    /// <inheritdoc cref="AddRenderPass{TData}(string, InjectPoint)"/>
    public NBRPRenderPassBuilder AddRenderPass<TData>(string passName, int injectPoint)
        where TData : struct
    {
        NBRPRenderPassBuilder builder = NBRPObjectPool<NBRPRenderPassBuilder>.Borrow();
        builder.Init(AddRenderPassBase<TData>(passName, injectPoint));
        return builder;
    }

    /// <summary>
    /// The same in one step. Static methods as functions cost nothing; methods that use the feature belong into fields of it,
    /// or each frame makes them anew.
    /// </summary>
    public void AddRenderPass<TData>(string passName, InjectPoint injectPoint, SetUpFunc<TData> setUp, RenderFunc<TData> render)
        where TData : struct => AddRenderPass(passName, (int)injectPoint, setUp, render);

    /// <inheritdoc cref="AddRenderPass{TData}(string, InjectPoint, SetUpFunc{TData}, RenderFunc{TData})"/>
    public void AddRenderPass<TData>(string passName, int injectPoint, SetUpFunc<TData> setUp, RenderFunc<TData> render)
        where TData : struct
    {
        NBRPRenderPass<TData> pass = AddRenderPassBase<TData>(passName, injectPoint);
        (pass.setUpFunc, pass.renderFunc) = (setUp, render);
    }

    /// <summary>The same without a builder.</summary>
    public NBRPRenderPass<TData> AddRenderPassBase<TData>(string passName, int injectPoint)
        where TData : struct
    {
        NBRPRenderPass<TData> pass = NBRPRenderPassPool<TData>.Borrow();
        (pass.PassName, pass.InjectPoint, pass.Graph) = (passName, injectPoint, this);
        RenderPasses.Add(pass);
        return pass;
    }

    /// <param name="global">The texture keeps its content from frame to frame, until it is described differently.</param>
    /// <param name="canAsPred">Later passes that work on "PrePassOut" may go on with this texture.</param>
    public ResourceProxy CreateTexture(string name, in TextureDesc desc, bool global = false, bool canAsPred = false)
    {
        ResourceProxy handle = Resources.CreateTexture(name, desc, global);
        if (canAsPred)
            PredManager.Register(handle);
        return handle;
    }

    /// <summary>A texture of the camera's size.</summary>
    public ResourceProxy CreateTexture(string name, GraphicsFormat format, bool global = false, bool canAsPred = false) =>
        CreateTexture(name, NBRPRenderUtils.GetDescription(FrameData.cameraData, format, 1f), global, canAsPred);

    /// <summary>A texture for one pass alone. Its name is free for the next frame only, so number those of several passes.</summary>
    public ResourceProxy CreateInternalTexture(string name, in TextureDesc desc, NBRPRenderPass pass) =>
        Keep(Resources.CreateTexture(name, desc, false), pass);

    public ResourceProxy CreateComputeBuffer(string name, in ComputeBufferDesc desc, bool global = false) =>
        Resources.CreateComputeBuffer(name, desc, global);

    /// <inheritdoc cref="CreateInternalTexture"/>
    public ResourceProxy CreateInternalComputeBuffer(string name, in ComputeBufferDesc desc, NBRPRenderPass pass) =>
        Keep(Resources.CreateComputeBuffer(name, desc, false), pass);

    /// <summary>Makes a texture that the graph does not own known under a name.</summary>
    public ResourceProxy ImportRendertarget(string name, RenderTargetId renderTarget) =>
        Resources.ImportTexture(name, renderTarget);

    /// <summary>A colour texture of the camera's size and format.</summary>
    public TextureDesc GetDescription(float scale = 1f) =>
        NBRPRenderUtils.GetDescription(FrameData.cameraData, GraphicsFormat.None, scale);

    /// <param name="bits">The number of depth bits; None takes that of the configuration.</param>
    public TextureDesc GetDepthDescription(float scale = 1f, DepthBits bits = DepthBits.None)
    {
        if (bits == DepthBits.None)
            bits = Config.DepthFormat;
        return NBRPRenderUtils.GetDepthDescription(FrameData.cameraData, bits, scale);
    }

    /// <summary>An empty set; the draw that takes it gives it back.</summary>
    public Params GetParam() => NBRPObjectPool<Params>.Borrow();

    /// <summary>A pass of that name has been added to this frame.</summary>
    public bool HasRenderPass(string name)
    {
        foreach (NBRPRenderPass pass in RenderPasses)
            if (pass.PassName == name)
                return true;
        return false;
    }

    /// <summary>1, 2, 3 and so on within a frame, for names that must differ.</summary>
    public int GetTempCount() => ++tempCount;

    /// <summary>Passes are merged for tile memory.</summary>
    public bool IsTBDR() => Config.m_TBDRRendering && DeviceUtils.DeviceSupportTBDR();

    public bool IsDefer() => Config.m_RenderPath == NBRPRenderPath.Defer;

    /// <summary>A feature of exactly this class is active in this frame.</summary>
    public bool HasActiveRenderFeature<T>()
        where T : INBRPRenderFeature => GetActiveRenderFeature<T>() is not null;

    public T? GetActiveRenderFeature<T>()
        where T : INBRPRenderFeature => (T?)features.Find(typeof(T));

    /// <summary>The features of this frame, in the order of the configuration.</summary>
    public List<INBRPRenderFeature> ActiveRenderFeatures => features.Active;

    static ResourceProxy Keep(ResourceProxy handle, NBRPRenderPass pass)
    {
        handle.IsInternal = true;
        pass.Internals.Add(handle);
        return handle;
    }
}
