import { isRecord, recordOf } from '@shared/json';
import { toolSchema } from './tools';

/** A tool as its server announces it, in the form that models are given. */
export interface OfferedTool {
  name: string;
  description: string;
  parameters: Record<string, unknown>;
  /** Whether the server says that the tool changes something. */
  changes: boolean;
}

const MAX_DESCRIPTION_CHARS = 4_000;

/** Reads a list tool by tool, so that a broken one costs only itself. */
export function readOffers(listed: unknown[]): OfferedTool[] {
  return listed.flatMap(tool => {
    if (!isRecord(tool) || typeof tool.name !== 'string' || !tool.name) return [];
    const { name, description, inputSchema, annotations, execution } = tool;
    // Such a tool refuses normal calls.
    if (isRecord(execution) && execution.taskSupport === 'required') return [];
    return {
      name,
      description: typeof description === 'string' ? description.slice(0, MAX_DESCRIPTION_CHARS) : '',
      parameters: toolSchema(recordOf(inputSchema)),
      changes: isRecord(annotations) && annotations.readOnlyHint === false,
    };
  });
}
