/*
 * Answers what a panel asks about our menu over the bus, and turns the clicks it reports into
 * calls of the items. `change` numbers the items and keeps them, and `answer` looks up the same
 * numbers for layouts, properties and events. The layout is flat: one root whose children have no
 * children of their own. Nothing is sent from here, so whoever calls `change` has to announce it
 * with `LAYOUT_UPDATED` and the returned number.
 */
import { Variant } from '@jellybrick/dbus-next';
import type { MenuItem } from '../../types';
import type { BusAnswer } from '../sessionBus';

const INTERFACE = 'com.canonical.dbusmenu';
const ROOT = 0;

type Properties = Record<string, Variant>;

/** A menu that a panel shows for us. */
export class BusMenu {
  /** Each menu has new numbers, so a late click on an old menu can't reach another item. */
  private items = new Map<number, MenuItem>();
  private lastNumber = 0;

  /** Returns the number of the menu, which grows with each change. */
  change(items: MenuItem[]): number {
    // Counting goes on from menu to menu: two items get 1 and 2, the next two 3 and 4. The counter
    // is raised before use, so no item gets 0, the number of the root.
    this.items = new Map(items.map(item => [++this.lastNumber, item]));
    return this.lastNumber;
  }

  readonly answer: BusAnswer = ({ interface: name, member, body }) => {
    if (name === 'org.freedesktop.DBus.Properties') return answerProperties(ABOUT, member, body);
    if (name !== INTERFACE) return undefined;
    switch (member) {
      case 'GetLayout':
        return ['u(ia{sv}av)', this.lastNumber, this.layout(body[0], body[1])];
      case 'GetGroupProperties':
        return ['a(ia{sv})', this.named(body[0]).map(([number, item]) => [number, propertiesOf(item)])];
      case 'GetProperty':
        // An unknown item or property is answered with an empty text, as the signature demands a
        // variant.
        return ['v', this.named([body[0]]).map(([, item]) => propertiesOf(item)[body[1]])[0] ?? new Variant('s', '')];
      case 'Event':
        this.happened(body[0], body[1]);
        return [''];
      case 'EventGroup':
        for (const [number, event] of body[0]) this.happened(number, event);
        return ['ai', []];
      case 'AboutToShow':
        return ['b', false];
      case 'AboutToShowGroup':
        return ['aiai', [], []];
    }
  };

  private layout(parent: number, depth: number): unknown[] {
    const item = this.items.get(parent);
    if (item) return [parent, propertiesOf(item), []];
    // Numbers of no current item end up here as well as the root's. Depth 0 asks for the root
    // alone; any other depth, even a negative one, brings all items.
    const children = depth === 0 ? [] : [...this.items];
    return [
      ROOT,
      { 'children-display': new Variant('s', 'submenu') },
      children.map(([number, child]) => new Variant('(ia{sv}av)', [number, propertiesOf(child), []])),
    ];
  }

  /** No numbers stand for all items. */
  private named(numbers: number[]): [number, MenuItem][] {
    return [...this.items].filter(([number]) => numbers.length === 0 || numbers.includes(number));
  }

  private happened(number: number, event: string): void {
    if (event === 'clicked') this.items.get(number)?.click?.();
  }
}

export const LAYOUT_UPDATED = [INTERFACE, 'LayoutUpdated', 'ui'] as const;

const ABOUT: Properties = {
  Version: new Variant('u', 3),
  TextDirection: new Variant('s', 'ltr'),
  Status: new Variant('s', 'normal'),
  IconThemePath: new Variant('as', []),
};

function propertiesOf({ type, label = '', enabled = true, checked = false }: MenuItem): Properties {
  if (type === 'separator') return { type: new Variant('s', 'separator') };
  // A single "_" would mark a letter for the keyboard.
  const properties: Properties = {
    label: new Variant('s', label.replaceAll('_', '__')),
    enabled: new Variant('b', enabled),
  };
  if (type !== 'checkbox') return properties;
  // The plus turns true into 1 and false into 0, since the type `i` takes a number.
  return { ...properties, 'toggle-type': new Variant('s', 'checkmark'), 'toggle-state': new Variant('i', +checked) };
}

/** Answers what every object with properties is asked. */
export function answerProperties(properties: Properties, member: string, body: any[]): ReturnType<BusAnswer> {
  if (member === 'GetAll') return ['a{sv}', properties];
  // The body of `Get` holds the interface and then the property, so the name is at index 1.
  const wanted = properties[body[1]];
  return member === 'Get' && wanted ? ['v', wanted] : undefined;
}
