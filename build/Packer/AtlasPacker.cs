using Ambrix.AssetBundles;
using Engine;
using Engine.Rendering;

namespace Packer;

/// <summary>
/// Packs the images of each directory directly below a directory named "atlases" into a texture atlas, which reduces draw
/// calls. Also writes a list that contains the atlas of each image. The single images remain available.
/// </summary>
static class AtlasPacker
{
    const string Folders = "/atlases/";

    const int SmallestSize = 64;
    const int LargestSize = 8192;

    /// <summary>
    /// The width in pixels of the border around each image. It repeats the outermost pixels, because filtering also reads
    /// texels next to the image.
    /// </summary>
    const int Border = 1;

    public static IEnumerable<ContentFile> Make(IEnumerable<ContentFile> files)
    {
        var all = new AtlasInformationCollection();
        var folders = new Dictionary<string, string>();
        foreach (var atlas in files.Where(IsInAtlas).GroupBy(file => Path.GetDirectoryName(file.Path)!))
        {
            string name = Path.GetFileName(atlas.Key);
            if (!folders.TryAdd(name, atlas.Key))
                throw new InvalidDataException(
                    $"{folders[name]} and {atlas.Key} need different names, which become the names of the atlases."
                );
            ContentFile[] pictures = [.. atlas];
            var entries = new List<SpriteAtlas.Entry>();
            Texture2D texture = PutTogether(pictures, entries);
            yield return Write($"{name}.texture", texture);
            yield return Write($"{name}.json", new SpriteAtlas(texture, entries) { name = name });
            foreach (ContentFile picture in pictures)
                all.Add(
                    new()
                    {
                        path = picture.Path,
                        sprite = NameOf(picture),
                        atlas = name,
                    }
                );
        }
        if (all.info_list is not null)
            yield return Write(Path.GetFileName(Config.atlasInformationCollectionPath), all);
    }

    static bool IsInAtlas(ContentFile file)
    {
        int folder = file.Path.LastIndexOf('/');
        return file.Path.EndsWith(".png", StringComparison.OrdinalIgnoreCase)
            && file.Path.LastIndexOf('/', folder - 1) is > 0 and var above
            && file.Path[..(above + 1)].EndsWith(Folders, StringComparison.Ordinal);
    }

    static string NameOf(ContentFile picture) => Path.GetFileNameWithoutExtension(picture.Path);

    static ContentFile Write(string name, Engine.Object asset)
    {
        var file = new ContentFile($"{Config.atlasFolder}/{name}", StoredFile.Write(asset));
        // Register the path, because the atlas refers to its texture by path.
        AssetFormats.Written(file.Path, asset);
        return file;
    }

    static Texture2D PutTogether(ContentFile[] pictures, List<SpriteAtlas.Entry> entries)
    {
        // Place tall images first: this wastes the least space.
        var decoded = pictures
            .Select(file =>
                (
                    Name: NameOf(file),
                    Picture: PictureFile.Decode(file.Content) ?? throw new InvalidDataException($"Cannot decode {file.Path}")
                )
            )
            .OrderByDescending(each => each.Picture.Height)
            .ToArray();
        for (int size = SmallestSize; size <= LargestSize; size *= 2)
        {
            var space = new AtlasNode(0, 0, size, size);
            var places = decoded
                .Select(each => space.Take(each.Picture.Width + 2 * Border, each.Picture.Height + 2 * Border))
                .ToArray();
            if (places.Contains(null))
                continue;
            var texture = new Texture2D(size, size) { wrapMode = TextureWrapMode.Clamp };
            for (int i = 0; i < decoded.Length; i++)
            {
                var (x, y) = places[i]!.Value;
                Copy(decoded[i].Picture, texture, x, y);
                Rect rect = new(x + Border, y + Border, decoded[i].Picture.Width, decoded[i].Picture.Height);
                entries.Add(new() { name = decoded[i].Name, rect = rect });
            }
            return texture;
        }
        throw new InvalidDataException($"The images of the atlas for {pictures[0].Path} do not fit into {LargestSize}² pixels.");
    }

    static void Copy(PictureFile.Picture picture, Texture2D texture, int left, int bottom)
    {
        int width = picture.Width + 2 * Border;
        var row = new byte[width * 4];
        for (int y = 0; y < picture.Height + 2 * Border; y++)
        {
            int from = Math.Clamp(y - Border, 0, picture.Height - 1) * picture.Width;
            for (int x = 0; x < width; x++)
                picture.Texels.AsSpan((from + Math.Clamp(x - Border, 0, picture.Width - 1)) * 4, 4).CopyTo(row.AsSpan(x * 4));
            texture.WriteRawTextureData(new(left, bottom + y, width, 1), row);
        }
    }
}
