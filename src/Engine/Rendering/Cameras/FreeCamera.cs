namespace Engine;

/// <summary>
/// Lets a person fly about: W, A, S and D move the camera, Q and E lower and lift it, Shift is faster, and the mouse turns
/// it while a button is held.
/// </summary>
[ScriptApi]
public sealed class FreeCamera : Component
{
    const float DegreesPerStep = 2f;
    const float SteepestLook = 85f;
    const float Haste = 4f;

    /// <summary>How much of the wanted speed is reached in a second, as an exponent: starts and stops are soft.</summary>
    const float Agility = 6f;

    /// <summary>In units a second.</summary>
    public float speed = 7f;

    /// <summary>The camera stays above this height.</summary>
    public float lowest = float.MinValue;

    Vector3 velocity;

    public override void Update()
    {
        if (Input.GetMouseButton(0) || Input.GetMouseButton(1))
            Turn(Input.GetAxis("Mouse X"), Input.GetAxis("Mouse Y"));
        Move(Time.unscaledDeltaTime);
    }

    void Turn(float right, float up)
    {
        Vector3 angles = transform.eulerAngles;
        float down = Mathf.DeltaAngle(0f, angles.x) - up * DegreesPerStep;
        transform.rotation = Quaternion.Euler(
            Math.Clamp(down, -SteepestLook, SteepestLook),
            angles.y + right * DegreesPerStep,
            0f
        );
    }

    void Move(float seconds)
    {
        Vector3 way = new(Way(KeyCode.D, KeyCode.A), Way(KeyCode.E, KeyCode.Q), Way(KeyCode.W, KeyCode.S));
        Vector3 wanted = transform.rotation * way.normalized * speed;
        if (Input.GetKey(KeyCode.LeftShift))
            wanted *= Haste;
        velocity = Vector3.Lerp(velocity, wanted, 1f - MathF.Exp(-Agility * seconds));
        // What is too slow to be seen does not keep the camera from standing still.
        if (velocity.sqrMagnitude < 1e-4f)
            return;
        Vector3 place = transform.position + velocity * seconds;
        transform.position = place with { y = MathF.Max(place.y, lowest) };
    }

    static float Way(KeyCode there, KeyCode back) => (Input.GetKey(there) ? 1f : 0f) - (Input.GetKey(back) ? 1f : 0f);
}
