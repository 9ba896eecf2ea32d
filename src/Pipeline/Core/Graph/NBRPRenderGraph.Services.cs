using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Methods for render features: they add passes, create textures and buffers, and query the frame.
public partial class NBRPRenderGraph
{
    int tempCount;

    /// <summary>
    /// Adds a pass to this frame. Set its two functions with the returned builder, then dispose the builder. The set-up functions
    /// run after all features have added their passes.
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
    /// Adds a pass with its two functions to this frame. To avoid an allocation per frame, use static methods, or store delegates
    /// of instance methods in fields of the feature.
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

    /// <summary>Adds a pass to this frame and returns it. The caller sets its two functions.</summary>
    public NBRPRenderPass<TData> AddRenderPassBase<TData>(string passName, int injectPoint)
        where TData : struct
    {
        NBRPRenderPass<TData> pass = NBRPRenderPassPool<TData>.Borrow();
        (pass.PassName, pass.InjectPoint, pass.Graph) = (passName, injectPoint, this);
        RenderPasses.Add(pass);
        return pass;
    }

    /// <param name="global">Whether the texture keeps its content between frames until its description changes.</param>
    /// <param name="canAsPred">
    /// Whether later passes can use this texture as "PrePassOut", the output of the preceding effect.
    /// </param>
    public ResourceProxy CreateTexture(string name, in TextureDesc desc, bool global = false, bool canAsPred = false)
    {
        ResourceProxy handle = Resources.CreateTexture(name, desc, global);
        if (canAsPred)
            PredManager.Register(handle);
        return handle;
    }

    /// <summary>Creates a texture with the size of the camera.</summary>
    public ResourceProxy CreateTexture(string name, GraphicsFormat format, bool global = false, bool canAsPred = false) =>
        CreateTexture(name, NBRPRenderUtils.GetDescription(FrameData.cameraData, format, 1f), global, canAsPred);

    /// <summary>
    /// Creates a texture that only one pass uses. The name must be unique within the frame, so add a number if several passes
    /// create such textures.
    /// </summary>
    public ResourceProxy CreateInternalTexture(string name, in TextureDesc desc, NBRPRenderPass pass) =>
        AddInternal(Resources.CreateTexture(name, desc, false), pass);

    public ResourceProxy CreateComputeBuffer(string name, in ComputeBufferDesc desc, bool global = false) =>
        Resources.CreateComputeBuffer(name, desc, global);

    /// <inheritdoc cref="CreateInternalTexture"/>
    public ResourceProxy CreateInternalComputeBuffer(string name, in ComputeBufferDesc desc, NBRPRenderPass pass) =>
        AddInternal(Resources.CreateComputeBuffer(name, desc, false), pass);

    /// <summary>Registers an external texture, which the graph does not own, under a name.</summary>
    public ResourceProxy ImportRendertarget(string name, RenderTargetId renderTarget) =>
        Resources.ImportTexture(name, renderTarget);

    /// <summary>Returns the description of a color texture with the camera's size and format.</summary>
    public TextureDesc GetDescription(float scale = 1f) =>
        NBRPRenderUtils.GetDescription(FrameData.cameraData, GraphicsFormat.None, scale);

    /// <param name="bits">The number of depth bits. None selects the format of the configuration.</param>
    public TextureDesc GetDepthDescription(float scale = 1f, DepthBits bits = DepthBits.None)
    {
        if (bits == DepthBits.None)
            bits = Config.DepthFormat;
        return NBRPRenderUtils.GetDepthDescription(FrameData.cameraData, bits, scale);
    }

    /// <summary>Returns an empty parameter set from the pool. The draw that uses the set returns it to the pool.</summary>
    public Params GetParam() => NBRPObjectPool<Params>.Borrow();

    /// <summary>Returns whether a pass with this name was added to the frame.</summary>
    public bool HasRenderPass(string name)
    {
        foreach (NBRPRenderPass pass in RenderPasses)
            if (pass.PassName == name)
                return true;
        return false;
    }

    /// <summary>Returns a number that is unique within the frame, starting with 1, for unique names.</summary>
    public int GetTempCount() => ++tempCount;

    /// <summary>Returns whether passes are merged for tile memory.</summary>
    public bool IsTBDR() => Config.m_TBDRRendering && DeviceUtils.DeviceSupportTBDR();

    public bool IsDefer() => Config.m_RenderPath == NBRPRenderPath.Defer;

    /// <summary>Returns whether a feature of exactly this class is active in this frame.</summary>
    public bool HasActiveRenderFeature<T>()
        where T : INBRPRenderFeature => GetActiveRenderFeature<T>() is not null;

    public T? GetActiveRenderFeature<T>()
        where T : INBRPRenderFeature => (T?)features.Find(typeof(T));

    /// <summary>Gets the active features of this frame in the order of the configuration.</summary>
    public List<INBRPRenderFeature> ActiveRenderFeatures => features.ActiveFeatures;

    static ResourceProxy AddInternal(ResourceProxy handle, NBRPRenderPass pass)
    {
        handle.IsInternal = true;
        pass.Internals.Add(handle);
        return handle;
    }
}
