/** A crash of a gateway. The generation shows which connection it has closed. */
export interface OpenClawGatewayFailure {
  generation: number;
  kind: 'heap_out_of_memory';
  /** Measured by `performance.now()`. */
  detectedAt: number;
  exitCode?: number | null;
}

const INVALID_CONFIG_PATTERNS = [
  /invalid config[:\s]/i,
  /config validation failed:/i,
  /json5 parse failed:/i,
  /failed to parse .* as json5/i,
  /openclaw\.json[\s\S]{0,240}(?:syntaxerror|unexpected token|invalid)/i,
  /(?:syntaxerror|unexpected token|invalid)[\s\S]{0,240}openclaw\.json/i,
];

const HEAP_EXHAUSTED_PATTERN =
  /JavaScript heap out of memory|Ineffective mark-compacts near heap limit|Allocation failed - process out of memory/i;

/** Whether the gateway has refused its configuration file. */
export const isOpenClawConfigStartupFailure = (text: string) =>
  INVALID_CONFIG_PATTERNS.some(pattern => pattern.test(text));

/** Whether the gateway has ended because another program listens on its port. */
export const isGatewayPortTaken = (text: string) => /^\[stderr\] listen EADDRINUSE/m.test(text);

export const isOpenClawGatewayHeapOutOfMemory = (text: string) => HEAP_EXHAUSTED_PATTERN.test(text);

const OPENCLAW_GATEWAY_MAX_OLD_SPACE_MB = 4096;

/** Increases the heap limit, unless the user has set one. */
export function buildOpenClawGatewayExecArgv(existingNodeOptions = ''): string[] {
  if (/(?:^|\s)--max-old-space-size(?:=|\s|$)/.test(existingNodeOptions.trim())) return [];
  return [`--max-old-space-size=${OPENCLAW_GATEWAY_MAX_OLD_SPACE_MB}`];
}
