import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';

/** Phases of a run's life cycle. */
export const AgentLifecyclePhase = { Start: 'start', End: 'end', Error: 'error', Fallback: 'fallback' } as const;

/** Undefined for an event of another stream. */
export const phaseOf = ({ stream, data }: Record<string, unknown>) =>
  stream === 'lifecycle' && isRecord(data) ? trimmedText(data.phase).toLowerCase() : undefined;
