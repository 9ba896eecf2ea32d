using Engine.Events;

namespace Engine;

// Finding components on an object, its children and its parents. A search for a type also finds derived types, and a search for
// an interface finds all implementations. Destroyed components are not found.
public sealed partial class SceneObject
{
    /// <summary>Returns the first component of a type on this object, or null if there is none.</summary>
    public Component? GetComponent(Type type)
    {
        foreach (Component component in components)
            if (type.IsInstanceOfType(component) && component.Exists())
                return component;
        return null;
    }

    /// <summary>Returns the first component whose type has the given name without namespace, or null if there is none.</summary>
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
            if (component is T match && component.Exists())
                return match;
        return null;
    }

    /// <summary>Returns the component of a type. If there is none, it is added.</summary>
    [NoVAzaviz]
    public T GetOrAddComponent<T>()
        where T : Component => GetComponent<T>() ?? AddComponent<T>();

    /// <summary>Returns all components of a type on this object, without its children.</summary>
    public Component[] GetComponents(Type type) => [.. components.Where(c => type.IsInstanceOfType(c) && c.Exists())];

    /// <inheritdoc cref="GetComponents(Type)"/>
    public T[] GetComponents<T>()
        where T : class => [.. components.Where(c => c.Exists()).OfType<T>()];

    /// <summary>Adds the components of a type to a list, which the caller can reuse.</summary>
    [NoVAzaviz]
    public void GetComponents<T>(List<T> results)
        where T : class
    {
        foreach (Component component in components)
            if (component is T match && component.Exists())
                results.Add(match);
    }

    /// <summary>
    /// Returns the first component of a type on this object or its descendants, in hierarchy order, or null if there is none.
    /// </summary>
    public Component? GetComponentInChildren(Type type, bool includeInactive = false)
    {
        if (!activeInHierarchy && !includeInactive)
            return null;
        var match = GetComponent(type);
        for (int i = 0; match is null && i < transform.childCount; i++)
            match = transform.GetChild(i).sceneObject.GetComponentInChildren(type, includeInactive);
        return match;
    }

    /// <inheritdoc cref="GetComponentInChildren(Type, bool)"/>
    public T? GetComponentInChildren<T>(bool includeInactive = false)
        where T : class => GetComponentInChildren(typeof(T), includeInactive) as T;

    /// <summary>Returns all components of a type on this object and its descendants, in hierarchy order.</summary>
    public Component[] GetComponentsInChildren(Type type, bool includeInactive = false) =>
        [.. GetComponentsInChildren<Component>(includeInactive).Where(type.IsInstanceOfType)];

    /// <inheritdoc cref="GetComponentsInChildren(Type, bool)"/>
    public T[] GetComponentsInChildren<T>(bool includeInactive = false)
        where T : class
    {
        var matches = ListPool<T>.Rent();
        GetComponentsInChildren(matches, includeInactive);
        T[] result = [.. matches];
        ListPool<T>.Return(matches);
        return result;
    }

    /// <summary>Adds the components of a type on this object and its descendants to a list, which the caller can reuse.</summary>
    public void GetComponentsInChildren<T>(List<T> results, bool includeInactive = false)
        where T : class
    {
        if (!activeInHierarchy && !includeInactive)
            return;
        foreach (Component component in components)
            if (component is T match && component.Exists())
                results.Add(match);
        foreach (Transform child in transform.Children)
            child.sceneObject.GetComponentsInChildren(results, includeInactive);
    }

    /// <summary>
    /// Returns the components of this object and its active descendants. The object itself may be inactive, because scripts
    /// usually configure objects before they show them.
    /// </summary>
    [NoVAzaviz]
    public T[] GetActiveComponents<T>()
        where T : Component =>
        [.. GetComponentsInChildren<T>(includeInactive: true).Where(component => IsActiveWithin(component.transform))];

    bool IsActiveWithin(Transform descendant) =>
        descendant == transform || descendant.sceneObject.activeSelf && IsActiveWithin(descendant.parent!);

    /// <summary>Returns the nearest component of a type on this object or its ancestors, or null if there is none.</summary>
    public Component? GetComponentInParent(Type type)
    {
        for (Transform? current = transform; current is not null; current = current.parent)
            if (current.sceneObject.GetComponent(type) is { } match)
                return match;
        return null;
    }

    /// <inheritdoc cref="GetComponentInParent(Type)"/>
    public T? GetComponentInParent<T>()
        where T : class => GetComponentInParent(typeof(T)) as T;

    /// <summary>
    /// Calls a method by name on every component of this object that has it. The method can be private, and must accept the
    /// argument or have no parameters. Returns false if no component has such a method.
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
                received |= NamedMethodInvoker.Call(components[i], method, argument);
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
