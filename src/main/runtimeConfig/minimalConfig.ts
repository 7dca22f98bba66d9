import { isRecord, parseJson } from '@shared/json';

/**
 * The configuration before any model is set up. It takes over what the runtime seeded, but no models: their
 * placeholders may name variables that the gateway no longer gets.
 */
export function buildMinimalConfig(currentText: string): Record<string, unknown> {
  const current = parseJson(currentText);
  const { gateway, plugins } = isRecord(current) ? current : {};
  const isOtherGateway = isRecord(gateway) && gateway.mode !== 'local';
  return { gateway: isOtherGateway ? gateway : { mode: 'local' }, ...(plugins !== undefined && { plugins }) };
}
