using Engine;

namespace QMSDK;

/// <summary>Updates each registered <see cref="QMSDKObject"/> in every frame, and passes on events such as a pause.</summary>
public sealed class QMSDKManager : Component
{
    readonly Dictionary<int, QMSDKObject> _qmsdkObjects = [];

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

    public void AddObject(QMSDKObject obj) => _qmsdkObjects[obj.ID] = obj;

    public void RemoveObject(QMSDKObject obj) => _qmsdkObjects.Remove(obj.ID);

    public void ClearObjects() => _qmsdkObjects.Clear();

    public override void Update() => ForEach(static held => held.Update());

    public override void OnApplicationPause(bool paused) => ForEach(held => held.OnApplicationPause(paused));

    public override void OnDisable() => ForEach(static held => held.OnDisable());

    public override void OnApplicationQuit()
    {
        ForEach(static held => held.OnApplicationQuit());
        ClearObjects();
    }

    /// <summary>Calls a method on all objects. The method may add and remove objects.</summary>
    void ForEach(Action<QMSDKObject> call)
    {
        if (_qmsdkObjects.Count == 0)
            return;
        foreach (QMSDKObject held in _qmsdkObjects.Values.ToArray())
            if (_qmsdkObjects.ContainsKey(held.ID))
                call(held);
    }
}

/// <summary>An object that is updated in every frame, for a limited time or until it is removed.</summary>
public class QMSDKObject
{
    static int _id = 1;

    readonly bool _removable;
    float _updateTimeLeft;

    public QMSDKObject() { }

    /// <param name="updateTime">The time in seconds after which the object is removed.</param>
    public QMSDKObject(float updateTime) => (_updateTimeLeft, _removable) = (updateTime, true);

    public int ID { get; } = _id++;

    public virtual void OnUpdate(float deltaTime) { }

    public virtual void OnTimeOut() { }

    public virtual void OnApplicationPause(bool pauseStatus) { }

    public virtual void OnApplicationQuit() { }

    public virtual void OnDisable() { }

    internal void Update()
    {
        OnUpdate(Time.deltaTime);
        if (!_removable || _updateTimeLeft <= 0f || (_updateTimeLeft -= Time.deltaTime) > 0f)
            return;
        OnTimeOut();
        QMSDKManager.Instance.RemoveObject(this);
    }
}
