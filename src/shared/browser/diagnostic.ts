import type { ValueOf } from '../valueOf';

/** The steps of the browser test, in the order they run. */
export const BrowserDiagnosticStep = {
  GatewayStatus: 'gateway-status',
  Profiles: 'profiles',
  BrowserStatus: 'browser-status',
  BrowserStart: 'browser-start',
  OpenTestPage: 'open-test-page',
} as const;
export type BrowserDiagnosticStep = ValueOf<typeof BrowserDiagnosticStep>;

export const BrowserDiagnosticStatus = { Success: 'success', Warning: 'warning', Error: 'error' } as const;
export type BrowserDiagnosticStatus = ValueOf<typeof BrowserDiagnosticStatus>;

export interface BrowserDiagnosticRecord {
  step: BrowserDiagnosticStep;
  status: BrowserDiagnosticStatus;
  /** Key of a text of the window. */
  message: string;
  details?: string;
}

export interface BrowserDiagnosticResult {
  success: boolean;
  steps: BrowserDiagnosticRecord[];
  error?: string;
}
