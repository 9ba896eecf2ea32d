using System.IO.Compression;
using Engine;
using SampleScene.Textures;

// temporary: writes the painted surfaces as pictures
string target = args[0];
Directory.CreateDirectory(target);
var all = ((Func<Surface>[])[Surfaces.Grass, Surfaces.Earth, Surfaces.Rock, Surfaces.Paving, Surfaces.Sand, Surfaces.Plaster, Surfaces.Wood, Surfaces.RoofTiles, Surfaces.Masonry, Surfaces.Bark, Surfaces.Waves, Surfaces.Iron, Foliage.Leaves, Foliage.Needles, Foliage.Blades]).Select(p => p()).ToArray();
const int N = 4, T = 384;
for (int kind = 0; kind < 2; kind++)
{
    var sheet = new Color[N * T * N * T];
    for (int i = 0; i < all.Length; i++)
    {
        var c = kind == 0 ? all[i].Colors : all[i].Normals;
        for (int y = 0; y < T; y++) for (int x = 0; x < T; x++)
        {
            var p = c[y * 512 / T * 512 + x * 512 / T];
            if (kind == 0) p = p * p.a + new Color(0.5f, 0.55f, 0.6f) * (1 - p.a);
            p.a = 1;
            sheet[((N - 1 - i / N) * T + y) * N * T + i % N * T + x] = p;
        }
    }
    Write($"{target}/sheet{kind}.png", N * T, sheet);
}

static void Write(string path, int size, Color[] colors)
{
    using var f = File.Create(path);
    f.Write([0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A]);
    void Chunk(string type, byte[] data)
    {
        byte[] b = [.. System.Text.Encoding.ASCII.GetBytes(type), .. data];
        var len = BitConverter.GetBytes(data.Length); Array.Reverse(len); f.Write(len); f.Write(b);
        uint c = ~0u; foreach (byte x in b) { c ^= x; for (int k = 0; k < 8; k++) c = (c & 1) != 0 ? 0xEDB88320 ^ c >> 1 : c >> 1; }
        var crc = BitConverter.GetBytes(~c); Array.Reverse(crc); f.Write(crc);
    }
    byte[] I(int v) { var x = BitConverter.GetBytes(v); Array.Reverse(x); return x; }
    Chunk("IHDR", [.. I(size), .. I(size), 8, 6, 0, 0, 0]);
    var ms = new MemoryStream();
    using (var z = new ZLibStream(ms, CompressionLevel.Fastest, true))
        for (int y = size - 1; y >= 0; y--) { z.WriteByte(0); for (int x = 0; x < size; x++) { uint p = colors[y * size + x].ToRgba32(); z.Write(BitConverter.GetBytes(p)); } }
    Chunk("IDAT", ms.ToArray());
    Chunk("IEND", []);
}
