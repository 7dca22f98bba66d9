import type { Rect } from '../types';
import { runTool } from './run';
import type { ScreenState } from './screens';

// Prints the work areas relative to the top left corner of the first screen.
const MAC_AREAS = `ObjC.import('AppKit');
const screens = ObjC.unwrap($.NSScreen.screens);
const height = screens[0].frame.size.height;
JSON.stringify(screens.map(({ visibleFrame: { origin, size } }) =>
  ({ x: origin.x, y: height - origin.y - size.height, width: size.width, height: size.height })));`;

const WINDOWS_AREAS = `Add-Type -AssemblyName System.Windows.Forms
$areas = [System.Windows.Forms.Screen]::AllScreens | ForEach-Object { $_.WorkingArea | Select-Object X, Y, Width, Height }
ConvertTo-Json @($areas)`;

const WINDOWS_COLOURS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize';

/** Asks the system's tools. Only needed for the very first start, before a page has reported the screens. */
export async function askSystem(): Promise<ScreenState> {
  const [areas, colours] = await Promise.all([askForAreas(), askForColours()]);
  return { workAreas: areas.ok ? readAreas(areas.output) : [], dark: colours.ok && isDark(colours.output) };
}

/** Returns undefined if the system has no tool that knows. */
export async function askWhetherDark(): Promise<boolean | undefined> {
  const colours = await askForColours();
  if (colours.ok) return isDark(colours.output);
  // On macOS the setting exists only in dark mode.
  return process.platform === 'darwin' ? false : undefined;
}

function askForAreas() {
  if (process.platform === 'darwin') return runTool('osascript', ['-l', 'JavaScript', '-e', MAC_AREAS]);
  if (process.platform === 'win32') return runTool('powershell', ['-NoProfile', '-Command', WINDOWS_AREAS]);
  return runTool('xrandr', ['--listactivemonitors']);
}

function askForColours() {
  if (process.platform === 'darwin') return runTool('defaults', ['read', '-g', 'AppleInterfaceStyle']);
  if (process.platform === 'win32') return runTool('reg', ['query', WINDOWS_COLOURS, '/v', 'AppsUseLightTheme']);
  return runTool('gsettings', ['get', 'org.gnome.desktop.interface', 'color-scheme']);
}

export function readAreas(output: string): Rect[] {
  if (output.trimStart().startsWith('[')) {
    const areas: Record<string, number>[] = JSON.parse(output);
    return areas.map(area => ({
      x: area.x ?? area.X!,
      y: area.y ?? area.Y!,
      width: area.width ?? area.Width!,
      height: area.height ?? area.Height!,
    }));
  }
  // Lines look like " 0: +*eDP-1 1920/344x1080/194+0+0  eDP-1": size in pixels and millimetres, then the position.
  const monitors = output.matchAll(/ (\d+)\/\d+x(\d+)\/\d+\+(\d+)\+(\d+)/g);
  return [...monitors].map(([, width, height, x, y]) => ({ x: +x!, y: +y!, width: +width!, height: +height! }));
}

export const isDark = (output: string) => /prefer-dark|^Dark$|REG_DWORD\s+0x0$/m.test(output.trim());
