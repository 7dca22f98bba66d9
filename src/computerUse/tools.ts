/*
 * Defines the tools an agent gets for the desktop: their names, input schemas and what they run.
 * Tools that act on a window go through `allowed`, which connects, finds the application that owns
 * the window and asks for consent before handing out the desktop. `launch_app` asks for itself, as
 * it has no window yet, and `list_apps` asks nothing. Results are MCP content items, and failures
 * are thrown for the caller to report.
 */
import type { z as Zod, ZodType } from 'zod';
import type { Desktop, DesktopApp } from './client';
import type { Consent } from './consent';

type Content = { type: 'text'; text: string } | { type: 'image'; mimeType: string; data: string };

export interface DesktopTool {
  name: string;
  description: string;
  input: Record<string, ZodType>;
  /** Whether it only looks. */
  isReadOnly?: boolean;
  /**
   * The input is untyped here, so `run` relies on the caller having checked it against `input`.
   */
  run(input: any, sessionKey: string | undefined): Promise<Content[]>;
}

const text = (words: string): Content[] => [{ type: 'text', text: words }];

/** One tool for each function of the desktop runtime. */
export function desktopTools(z: typeof Zod, connect: () => Promise<Desktop>, consent: Consent): DesktopTool[] {
  // Shared by the schemas of all tools that take a window, so they describe it alike.
  const window = z.string().describe('The id of a window, from list_apps');
  const place = {
    window,
    x: z.number().describe('Pixels in the screenshot, from the left'),
    y: z.number().describe('Pixels in the screenshot, from the top'),
  };

  /** Returns the desktop once the user has allowed the window's application. */
  const allowed = async (id: string, sessionKey: string | undefined) => {
    const desktop = await connect();
    // Looks the window up anew with each call, since windows open and close between calls. Consent
    // is for the application, so one yes covers its other windows too.
    const app = (await desktop.apps()).find(({ windows }) => windows.some(window => window.id === id));
    if (!app) throw new Error(`There is no window ${id}. Use list_apps to see the open ones.`);
    await consent.need(app, sessionKey);
    return desktop;
  };

  return [
    {
      name: 'list_apps',
      description: 'Lists the desktop applications that can be used, with their open windows.',
      input: {},
      isReadOnly: true,
      // Needs no consent: the ids for the other tools come from here. An empty list joins to an
      // empty string, which gives way to the sentence.
      run: async () => text((await (await connect()).apps()).map(describeApp).join('\n') || 'There are none.'),
    },
    {
      name: 'launch_app',
      description: 'Starts a desktop application. Use list_apps afterwards to find its window.',
      input: { app: z.string().describe('Its id from list_apps, or the name of a program') },
      async run({ app }, sessionKey) {
        const desktop = await connect();
        const known = (await desktop.apps()).find(({ id }) => id === app);
        // A program that is not in the list is asked for under the given text, as id and as name.
        // The grant then holds for that same text.
        await consent.need(known ?? { id: app, name: app }, sessionKey);
        await desktop.launch(app);
        return text('Started.');
      },
    },
    {
      name: 'take_screenshot',
      description: 'Shows a window as it looks now.',
      input: { window },
      isReadOnly: true,
      async run(input, sessionKey) {
        const desktop = await allowed(input.window, sessionKey);
        const { jpeg, scale } = await desktop.screenshot(input.window);
        const data = Buffer.from(jpeg).toString('base64');
        // The scale follows the picture as a text item of its own, for example "Scale: 2".
        return [{ type: 'image', mimeType: 'image/jpeg', data }, ...text(`Scale: ${scale}`)];
      },
    },
    {
      name: 'read_text',
      description: 'Lists the elements of a window with their contents and places. Often better than a screenshot.',
      input: { window },
      isReadOnly: true,
      run: async (input, sessionKey) => text(await (await allowed(input.window, sessionKey)).text(input.window)),
    },
    {
      name: 'click',
      description: 'Clicks in a window.',
      input: {
        ...place,
        button: z.enum(['left', 'right']).default('left'),
        count: z.number().int().min(1).max(3).default(1).describe('2 for a double click'),
      },
      // Button and count have defaults in the schema, so a call with only a window and a place
      // arrives as one left click.
      async run({ window, x, y, button, count }, sessionKey) {
        await (await allowed(window, sessionKey)).click(window, x, y, { button, count });
        return text('Clicked.');
      },
    },
    {
      name: 'type',
      description: 'Types into the element of a window that has the focus: either a text, or keys like "Ctrl+S".',
      input: { window, text: z.string().optional(), keys: z.string().optional() },
      async run({ window, text: typed, keys }, sessionKey) {
        // Equal answers mean both or neither were given. An empty text counts as given. Checked
        // before `allowed`, so that the user is not asked about a call that cannot run.
        if ((typed === undefined) === (keys === undefined)) throw new Error('Give either a text or keys.');
        const desktop = await allowed(window, sessionKey);
        await desktop.type(window, typed === undefined ? { keys } : { text: typed });
        return text('Typed.');
      },
    },
    {
      name: 'scroll',
      description: 'Scrolls at a place of a window.',
      input: { ...place, lines: z.number().int().describe('Down, or up if negative') },
      async run({ window, x, y, lines }, sessionKey) {
        await (await allowed(window, sessionKey)).scroll(window, x, y, lines);
        return text('Scrolled.');
      },
    },
  ];
}

function describeApp({ id, name, windows }: DesktopApp): string {
  // Each window starts its own indented line, as in "Notepad (notepad)" followed by "  window 7:
  // Untitled". Without windows the joined string is empty and the fallback takes its place.
  const open = windows.map(window => `\n  window ${window.id}: ${window.title}`).join('');
  return `${name} (${id})${open || '\n  no open window'}`;
}
