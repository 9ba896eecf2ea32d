using Engine.Events;

namespace Engine;

// Looking for components on an object, below it and above it. A type stands for all that derives from it, an interface
// for all that implement it. Destroyed components are not found.
public sealed partial class SceneObject
{
    public Component? GetComponent(Type type)
    {
        foreach (Component component in components)
            if (type.IsInstanceOfType(component) && component.Exists())
                return component;
        return null;
    }

    /// <summary>The first component whose type has this name, given without its namespace.</summary>
    public Component? GetComponent(string typeName)
    {
        foreach (Component component in components)
            if (component.GetType().Name == typeName && component.Exists())
                return component;
        return null;
    }

    public T? GetComponent<T>()
        where T : class
    {
        foreach (Component component in components)
            if (component is T found && component.Exists())
                return found;
        return null;
    }

    /// <summary>The component of a type, which is added when there is none.</summary>
    [NoVAzaviz]
    public T GetOrAddComponent<T>()
        where T : Component => GetComponent<T>() ?? AddComponent<T>();

    /// <summary>All components of a type on this object alone.</summary>
    public Component[] GetComponents(Type type) => [.. components.Where(c => type.IsInstanceOfType(c) && c.Exists())];

    /// <inheritdoc cref="GetComponents(Type)"/>
    public T[] GetComponents<T>()
        where T : class => [.. components.Where(c => c.Exists()).OfType<T>()];

    /// <summary>Adds the components to a list of the caller's, who can use it again.</summary>
    [NoVAzaviz]
    public void GetComponents<T>(List<T> results)
        where T : class
    {
        foreach (Component component in components)
            if (component is T found && component.Exists())
                results.Add(found);
    }

    /// <summary>The first component of a type on this object or below it, in the order of the hierarchy.</summary>
    public Component? GetComponentInChildren(Type type, bool includeInactive = false)
    {
        if (!activeInHierarchy && !includeInactive)
            return null;
        var found = GetComponent(type);
        for (int i = 0; found is null && i < transform.childCount; i++)
            found = transform.GetChild(i).sceneObject.GetComponentInChildren(type, includeInactive);
        return found;
    }

    /// <inheritdoc cref="GetComponentInChildren(Type, bool)"/>
    public T? GetComponentInChildren<T>(bool includeInactive = false)
        where T : class => GetComponentInChildren(typeof(T), includeInactive) as T;

    /// <summary>All components of a type on this object and below it, in the order of the hierarchy.</summary>
    public Component[] GetComponentsInChildren(Type type, bool includeInactive = false) =>
        [.. GetComponentsInChildren<Component>(includeInactive).Where(type.IsInstanceOfType)];

    /// <inheritdoc cref="GetComponentsInChildren(Type, bool)"/>
    public T[] GetComponentsInChildren<T>(bool includeInactive = false)
        where T : class
    {
        var found = Scratch<T>.Rent();
        GetComponentsInChildren(found, includeInactive);
        T[] result = [.. found];
        Scratch<T>.Return(found);
        return result;
    }

    /// <summary>Adds the components to a list of the caller's, who can use it again.</summary>
    public void GetComponentsInChildren<T>(List<T> results, bool includeInactive = false)
        where T : class
    {
        if (!activeInHierarchy && !includeInactive)
            return;
        foreach (Component component in components)
            if (component is T found && component.Exists())
                results.Add(found);
        foreach (Transform child in transform.Children)
            child.sceneObject.GetComponentsInChildren(results, includeInactive);
    }

    /// <summary>
    /// The components of this object and of what is switched on below it, also while the object itself is not active: scripts mostly set
    /// things up before they show them.
    /// </summary>
    [NoVAzaviz]
    public T[] GetParts<T>()
        where T : Component => [.. GetComponentsInChildren<T>(includeInactive: true).Where(part => IsOnBelow(part.transform))];

    bool IsOnBelow(Transform part) => part == transform || part.sceneObject.activeSelf && IsOnBelow(part.parent!);

    /// <summary>The nearest component of a type on this object or above it.</summary>
    public Component? GetComponentInParent(Type type)
    {
        for (Transform? at = transform; at is not null; at = at.parent)
            if (at.sceneObject.GetComponent(type) is { } found)
                return found;
        return null;
    }

    /// <inheritdoc cref="GetComponentInParent(Type)"/>
    public T? GetComponentInParent<T>()
        where T : class => GetComponentInParent(typeof(T)) as T;

    /// <summary>
    /// Calls the method of that name on every component of this object that has one, private ones included. The answer is
    /// false when there is none.
    /// </summary>
    public bool SendMessage(string method, object? argument = null)
    {
        bool received = false;
        for (int i = 0; i < components.Count; i++)
        {
            if (!components[i].Exists())
                continue;
            try
            {
                received |= NamedMethod.Call(components[i], method, argument);
            }
            catch (Exception e)
            {
                received = true;
                Debug.LogException(e, components[i]);
            }
        }
        return received;
    }
}
