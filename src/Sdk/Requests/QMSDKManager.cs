using Engine;

namespace QMSDK;

/// <summary>Updates each registered <see cref="QMSDKObject"/> in every frame, and passes on events such as a pause.</summary>
public sealed class QMSDKManager : Component
{
    readonly Dictionary<int, QMSDKObject> qmsdkObjects = [];

    public static QMSDKManager Instance
    {
        get
        {
            if (field.Exists())
                return field;
            var _container = new SceneObject();
            DontDestroyOnLoad(_container);
            return field = _container.AddComponent<QMSDKManager>();
        }
    }

    public void AddObject(QMSDKObject obj) => qmsdkObjects[obj.ID] = obj;

    public void RemoveObject(QMSDKObject obj) => qmsdkObjects.Remove(obj.ID);

    public void ClearObjects() => qmsdkObjects.Clear();

    public override void Update() => ForEach(static obj => obj.Update());

    public override void OnApplicationPause(bool paused) => ForEach(obj => obj.OnApplicationPause(paused));

    public override void OnDisable() => ForEach(static obj => obj.OnDisable());

    public override void OnApplicationQuit()
    {
        ForEach(static obj => obj.OnApplicationQuit());
        ClearObjects();
    }

    /// <summary>Calls a method on all objects. The method may add and remove objects.</summary>
    void ForEach(Action<QMSDKObject> action)
    {
        if (qmsdkObjects.Count == 0)
            return;
        foreach (QMSDKObject obj in qmsdkObjects.Values.ToArray())
            if (qmsdkObjects.ContainsKey(obj.ID))
                action(obj);
    }
}

/// <summary>An object that is updated in every frame, for a limited time or until it is removed.</summary>
public class QMSDKObject
{
    static int id = 1;

    readonly bool removable;
    float updateTimeLeft;

    public QMSDKObject() { }

    /// <param name="updateTime">
    /// The time in seconds after which the object is removed. With 0 or less, it is never removed automatically.
    /// </param>
    public QMSDKObject(float updateTime) => (updateTimeLeft, removable) = (updateTime, true);

    public int ID { get; } = id++;

    public virtual void OnUpdate(float deltaTime) { }

    public virtual void OnTimeOut() { }

    public virtual void OnApplicationPause(bool pauseStatus) { }

    public virtual void OnApplicationQuit() { }

    public virtual void OnDisable() { }

    internal void Update()
    {
        OnUpdate(Time.deltaTime);
        if (!removable || updateTimeLeft <= 0f || (updateTimeLeft -= Time.deltaTime) > 0f)
            return;
        OnTimeOut();
        QMSDKManager.Instance.RemoveObject(this);
    }
}
