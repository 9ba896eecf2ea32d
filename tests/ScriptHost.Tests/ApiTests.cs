namespace ScriptHost.Tests;

/// <summary>Exported classes as scripts see them.</summary>
public class ApiTests
{
    [Fact]
    public void MembersAreCalledUnderTheirOwnNames() =>
        HostScript.Run(
            """
            ship = Ship('Aurora', Size(3))
            assert (ship.name, ship.flag, ship.size.width, ship.size.length) == ('Aurora', Flag.Red, 3, 20)
            ship.name = 'Borea'; ship.speed = 2; ship.flag = Flag.Blue
            assert (ship.Describe(), ship.Describe('slowly'), ship.speed, ship.flag) == ('Borea', 'slowly Borea', 2.0, 6)
            assert ship.Greet() == 'Ahoy, Borea!' and ship.Greet('Ho') == 'Ho, Borea!'
            ship.position = Vector3(1, 2, 3)
            ship.Move(Vector3(1, 1, 1))
            assert ship.position == Vector3(2, 3, 4)
            Ship.set_Built(7)
            assert Ship.get_Built() == 7 and ship.Built == 7 and Ship.Kind == 'ship'
            assert not hasattr(ship, 'Sink') and not hasattr(ship, 'Holds')
            """
        );
}
