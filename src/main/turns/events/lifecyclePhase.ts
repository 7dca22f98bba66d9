import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';

export const AgentLifecyclePhase = { Start: 'start', End: 'end', Error: 'error', Fallback: 'fallback' } as const;

/** Returns undefined for an event of another stream. */
export const phaseOf = ({ stream, data }: Record<string, unknown>) =>
  stream === 'lifecycle' && isRecord(data) ? trimmedText(data.phase).toLowerCase() : undefined;
