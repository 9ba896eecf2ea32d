namespace Modules.TileMesh;

/// <summary>A speed that grows.</summary>
/// <param name="speed">Per second, at the start.</param>
/// <param name="acceleration">What it grows by each second.</param>
/// <param name="most">What it grows to; 0 for no end.</param>
struct Pace(float speed, float acceleration, float most)
{
    float speed = speed;

    /// <summary>How far it goes in a time.</summary>
    public float Go(float milliseconds)
    {
        float seconds = milliseconds / 1000f,
            distance = speed * seconds;
        speed = Math.Max(speed + acceleration * seconds, 0f);
        if (most > 0f)
            speed = Math.Min(speed, most);
        return distance;
    }
}
