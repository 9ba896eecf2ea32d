using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Collects the visible fog boxes and uploads their data for the shader that fills the volumetric cells.
public sealed partial class RenderFeatureExponentialHeightFog
{
    const int k_MaxVisibleLocalVolumetricFogCount = 512;

    static readonly int noiseAtlas = Shader.PropertyToID("NoiseAtlas");
    static readonly int volumeCount = Shader.PropertyToID("NumVisibleLocalVolumetricFog");
    static readonly int volumeBounds = Shader.PropertyToID("VolumeBounds");
    static readonly int volumeData = Shader.PropertyToID("VolumeData");

    readonly List<OrientedBBox> m_VisibleVolumeBounds = [];
    readonly List<LocalVolumetricFogEngineData> m_VisibleVolumeData = [];
    readonly List<FogNoiseMapping> m_FogNoiseMappings = [];
    readonly List<Vector4> noisePlaces = [];

    static ComputeBuffer VisibleVolumeBoundsBuffer => Buffer(ref field, Marshal.SizeOf<OrientedBBox>());
    static ComputeBuffer VisibleVolumeDataBuffer => Buffer(ref field, Marshal.SizeOf<LocalVolumetricFogEngineData>());

    static ComputeBuffer Buffer(ref ComputeBuffer? buffer, int stride) =>
        buffer.Exists() ? buffer : buffer = new(k_MaxVisibleLocalVolumetricFogCount, stride);

    static void KeepPass(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    void PrepareLocalFog(PassRenderContext ctx, ref DummyData data)
    {
        PrepareVisibleLocalVolumetricFogList(ctx.cmd, ctx.graph.FrameData.cameraData);
        ctx.Execute();
    }

    void PrepareVisibleLocalVolumetricFogList(CommandBuffer cmd, CameraData cameraData)
    {
        m_VisibleVolumeBounds.Clear();
        m_VisibleVolumeData.Clear();
        m_FogNoiseMappings.Clear();
        List<LocalVolumetricFog> volumes = LocalVolumetricFogManager.manager.PrepareLocalVolumetricFogData();
        for (int i = 0; i < Math.Min(volumes.Count, k_MaxVisibleLocalVolumetricFogCount); i++)
            AddIfVisible(volumes[i], cameraData.frustum);
        if (m_FogNoiseMappings.Count > 0)
            PlaceNoises(cmd);
        cmd.SetBufferData(VisibleVolumeBoundsBuffer, m_VisibleVolumeBounds);
        cmd.SetBufferData(VisibleVolumeDataBuffer, m_VisibleVolumeData);
    }

    void AddIfVisible(LocalVolumetricFog volume, Frustum frustum)
    {
        Vector3 size = volume.parameters.size;
        if (!(size.x > 0f && size.y > 0f && size.z > 0f))
            return;
        Transform place = volume.transform;
        var box = new OrientedBBox(Matrix4x4.TRS(place.position, place.rotation, size));
        if (!GeometryUtils.Overlap(box, frustum.planes, frustum.corners, 6, 8))
            return;
        LocalVolumetricFogEngineData data = volume.parameters.ConvertToEngineData(box);
        if (data.useNoise == 1)
            m_FogNoiseMappings.Add(new((ushort)m_VisibleVolumeData.Count, volume.parameters.noiseTexture!));
        m_VisibleVolumeBounds.Add(box);
        m_VisibleVolumeData.Add(data);
    }

    void PlaceNoises(CommandBuffer cmd)
    {
        int count = LocalVolumetricFogManager.manager.UpdateNoisesAtlas(cmd, m_FogNoiseMappings, noisePlaces);
        Span<LocalVolumetricFogEngineData> visible = CollectionsMarshal.AsSpan(m_VisibleVolumeData);
        for (int i = 0; i < m_FogNoiseMappings.Count; i++)
            visible[m_FogNoiseMappings[i].visibleVolumetricFogIndex].atlasUVRect = noisePlaces[i < count ? i : 0];
    }

    void SetLocalFog(CommandBuffer cmd, ComputeShader shader)
    {
        cmd.SetGlobalTexture(noiseAtlas, LocalVolumetricFogManager.manager.noiseAtlas.Texture);
        cmd.SetComputeInt(shader, volumeCount, m_VisibleVolumeData.Count);
        int kernel = shader.FindKernel("MaterialSetupCS");
        cmd.SetComputeBuffer(shader, kernel, volumeBounds, VisibleVolumeBoundsBuffer);
        cmd.SetComputeBuffer(shader, kernel, volumeData, VisibleVolumeDataBuffer);
    }
}
