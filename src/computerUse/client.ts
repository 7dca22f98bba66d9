/** The desktop runtime's client module, as far as the server uses it. */
export interface DesktopModule {
  connect(options: { helper: string; home: string; packageRoot: string }): Promise<Desktop>;
}

export interface DesktopApp {
  id: string;
  name: string;
  windows: { id: string; title: string }[];
}

export interface Desktop {
  apps(): Promise<DesktopApp[]>;
  launch(app: string): Promise<void>;
  screenshot(window: string): Promise<{ jpeg: Uint8Array; scale: number }>;
  /** A line for each element: role, name, content and place. */
  text(window: string): Promise<string>;
  click(window: string, x: number, y: number, options: { button: 'left' | 'right'; count: number }): Promise<void>;
  type(window: string, input: { text: string } | { keys: string }): Promise<void>;
  scroll(window: string, x: number, y: number, lines: number): Promise<void>;
  close(): void;
}
