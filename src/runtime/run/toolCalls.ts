import { failedResult, toolCallsOf } from '../sessions/message';
import type { Answer } from './askModel';
import type { Scene } from './executeRun';

export async function runToolCalls({ transcript }: Scene, { message }: Answer): Promise<void> {
  for (const call of toolCallsOf(message)) transcript.append(failedResult(call, 'no tools yet'));
}
