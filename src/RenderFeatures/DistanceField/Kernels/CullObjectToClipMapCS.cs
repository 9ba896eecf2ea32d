/*
 * Binds the object data and two index buffers to a compute kernel, then dispatches it with the
 * group counts that the caller passes.
 */
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Lists the objects that overlap a clip map.</summary>
sealed class CullObjectToClipMapCS(ComputeShader shader) : GlobalSDFCS(shader, "ClipObjectToClipMapCS")
{
    public ComputeBuffer? MeshSDFDatasBuffer;
    public ComputeBuffer? SDFDataIndexNumBuffer;
    public ComputeBuffer? SDFDataIndexBuffer;
    public float InfluenceRadiusSq;

    public override void CtxDispatch(PassRenderContext ctx, int x, int y, int z)
    {
        Bind(ctx, GlobalSDFConstants.BUFFER_INPUT_SDF_DATA, MeshSDFDatasBuffer);
        Bind(ctx, GlobalSDFConstants.RWBUFFER_SDF_DATA_INDEX_NUM, SDFDataIndexNumBuffer);
        Bind(ctx, GlobalSDFConstants.RWBUFFER_SDF_DATA_INDEX, SDFDataIndexBuffer);
        // This number belongs to the shader, not to the kernel, so other kernels of the same
        // shader that read this property see it until it is set again.
        Set(ctx, GlobalSDFConstants.FLOAT_INFLUENCESQ, InfluenceRadiusSq);
        base.CtxDispatch(ctx, x, y, z);
    }
}
