import type { Shell } from '../../types';

export type TrayIcon = Shell['tray'];
export type TrayContent = Parameters<TrayIcon['show']>[0];

/** The program's icon beside the clock. What shows it is loaded with the first icon. */
export class Tray {
  private icon: Promise<TrayIcon> | undefined;

  constructor(private readonly program: string) {}

  /** Shows the icon, or changes it. */
  show(content: TrayContent): void {
    this.icon ??= this.open();
    this.icon
      .then(icon => icon.show(content))
      .catch(error => {
        console.warn('[Shell] The icon beside the clock could not be shown:', error);
      });
  }

  remove(): void {
    this.icon?.then(icon => icon.remove()).catch(() => undefined);
    this.icon = undefined;
  }

  private async open(): Promise<TrayIcon> {
    if (process.platform !== 'linux') {
      const { ScriptedIcon } = await import('./scriptedIcon');
      return new ScriptedIcon(process.platform);
    }
    const { StatusNotifierItem } = await import('./statusNotifierItem');
    return new StatusNotifierItem(this.program);
  }
}
