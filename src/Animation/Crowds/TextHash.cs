namespace VoskPallad;

/// <summary>Calculates the hashes by which baked animations are identified and sorted.</summary>
public static class TextHash
{
    public static int Compute(string text)
    {
        uint even = 5381,
            odd = 5381;
        for (int i = 0; i < text.Length && text[i] != 0; i++)
        {
            ref uint hash = ref i % 2 == 0 ? ref even : ref odd;
            hash = hash * 33 ^ text[i];
        }
        return (int)(even + odd * 1566083941);
    }
}
