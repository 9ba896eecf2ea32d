/*
 * Gathers the fog boxes that overlap the camera's frustum and hands them to the compute shader of
 * the volumetric fog. PrepareLocalFog refills the lists for the current camera, places the noise
 * textures in the shared atlas and uploads the bounds and data. SetLocalFog then binds both
 * buffers and the count to the MaterialSetupCS kernel. The lists connect the two steps, so the
 * preparation must run first for the same camera.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Collects the visible fog boxes and uploads their data for the shader that fills the volumetric cells.
public sealed partial class RenderFeatureExponentialHeightFog
{
    /// <summary>
    /// Limits the registered boxes that are examined and sizes both buffers, so the lists cannot
    /// outgrow the buffers and each index fits into a ushort.
    /// </summary>
    const int maxVisibleLocalVolumetricFogCount = 512;

    static readonly int noiseAtlas = Shader.PropertyToID("NoiseAtlas");
    static readonly int volumeCount = Shader.PropertyToID("NumVisibleLocalVolumetricFog");
    static readonly int volumeBounds = Shader.PropertyToID("VolumeBounds");
    static readonly int volumeData = Shader.PropertyToID("VolumeData");

    /// <summary>
    /// Parallel to visibleVolumeData: entry i of both lists describes the same box.
    /// </summary>
    readonly List<OrientedBBox> visibleVolumeBounds = [];
    readonly List<LocalVolumetricFogEngineData> visibleVolumeData = [];
    readonly List<FogNoiseMapping> fogNoiseMappings = [];
    readonly List<Vector4> noiseUVRects = [];

    static ComputeBuffer VisibleVolumeBoundsBuffer => GetOrCreateBuffer(ref field, Marshal.SizeOf<OrientedBBox>());
    static ComputeBuffer VisibleVolumeDataBuffer => GetOrCreateBuffer(ref field, Marshal.SizeOf<LocalVolumetricFogEngineData>());

    static ComputeBuffer GetOrCreateBuffer(ref ComputeBuffer? buffer, int stride) =>
        buffer.Exists() ? buffer : buffer = new(maxVisibleLocalVolumetricFogCount, stride);

    static void PreventCulling(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    void PrepareLocalFog(PassRenderContext ctx, ref DummyData data)
    {
        PrepareVisibleLocalVolumetricFogList(ctx.cmd, ctx.graph.FrameData.cameraData);
        ctx.Execute();
    }

    void PrepareVisibleLocalVolumetricFogList(CommandBuffer cmd, CameraData cameraData)
    {
        visibleVolumeBounds.Clear();
        visibleVolumeData.Clear();
        fogNoiseMappings.Clear();
        List<LocalVolumetricFog> volumes = LocalVolumetricFogManager.Instance.PrepareLocalVolumetricFogData();
        for (int i = 0; i < Math.Min(volumes.Count, maxVisibleLocalVolumetricFogCount); i++)
            AddIfVisible(volumes[i], cameraData.frustum);
        if (fogNoiseMappings.Count > 0)
            UpdateNoiseRects(cmd);
        // The upload must follow UpdateNoiseRects, which still writes atlas rectangles into
        // visibleVolumeData.
        cmd.SetBufferData(VisibleVolumeBoundsBuffer, visibleVolumeBounds);
        cmd.SetBufferData(VisibleVolumeDataBuffer, visibleVolumeData);
    }

    void AddIfVisible(LocalVolumetricFog volume, Frustum frustum)
    {
        Vector3 size = volume.parameters.size;
        // The negated form also rejects NaN, which a test for size <= 0 would let through.
        if (!(size.x > 0f && size.y > 0f && size.z > 0f))
            return;
        Transform transform = volume.transform;
        var box = new OrientedBBox(Matrix4x4.TRS(transform.position, transform.rotation, size));
        if (!GeometryUtils.Overlap(box, frustum.planes, frustum.corners, 6, 8))
            return;
        // This call advances the wind offset stored in the component's struct. Calling it on a
        // local copy of the parameters would lose the movement.
        LocalVolumetricFogEngineData data = volume.parameters.ConvertToEngineData(box);
        // The count is read before the box is added below, so it equals the index that the box
        // will get.
        if (data.useNoise == 1)
            fogNoiseMappings.Add(new((ushort)visibleVolumeData.Count, volume.parameters.noiseTexture!));
        visibleVolumeBounds.Add(box);
        visibleVolumeData.Add(data);
    }

    void UpdateNoiseRects(CommandBuffer cmd)
    {
        // Sorts fogNoiseMappings in place, so rectangle i belongs to mapping i only after this
        // call. The index in the mapping leads back to the box.
        int count = LocalVolumetricFogManager.Instance.UpdateNoisesAtlas(cmd, fogNoiseMappings, noiseUVRects);
        Span<LocalVolumetricFogEngineData> volumes = CollectionsMarshal.AsSpan(visibleVolumeData);
        // Boxes whose texture was omitted from the atlas use the first rectangle: with 3 mappings
        // and a count of 2, the third gets rectangle 0.
        for (int i = 0; i < fogNoiseMappings.Count; i++)
            volumes[fogNoiseMappings[i].visibleVolumetricFogIndex].atlasUVRect = noiseUVRects[i < count ? i : 0];
    }

    void SetLocalFog(CommandBuffer cmd, ComputeShader shader)
    {
        cmd.SetGlobalTexture(noiseAtlas, LocalVolumetricFogManager.Instance.noiseAtlas.Texture);
        // The buffers have a fixed size, so the shader needs the count to ignore entries beyond
        // the current list.
        cmd.SetComputeInt(shader, volumeCount, visibleVolumeData.Count);
        int kernel = shader.FindKernel("MaterialSetupCS");
        cmd.SetComputeBuffer(shader, kernel, volumeBounds, VisibleVolumeBoundsBuffer);
        cmd.SetComputeBuffer(shader, kernel, volumeData, VisibleVolumeDataBuffer);
    }
}
