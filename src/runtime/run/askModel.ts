import { AnswerSoFar, callModel } from '../models/call';
import { toPrompt } from '../models/prompt';
import type { StoredAssistantMessage } from '../sessions/message';
import type { Scene } from './executeRun';

export interface Answer {
  message: StoredAssistantMessage;
  brokenInputs: ReadonlyMap<string, string>;
}

export async function askModel({ run, events, transcript, model, level, system, tools }: Scene): Promise<Answer> {
  events.call++;
  const answer = new AnswerSoFar((stream, text) => events.snapshot(stream, text));
  const prompt = await toPrompt(system, transcript.messages, model);
  await callModel(
    { model, prompt, tools, level, stopped: run.stopped },
    { reasoning: true, cacheMarks: true, streamOptions: true },
    answer,
  );
  const message: StoredAssistantMessage = {
    role: 'assistant',
    content: answer.content,
    timestamp: Date.now(),
    usage: answer.usage,
    model: model.ref,
    stopReason: answer.finish,
  };
  return { message, brokenInputs: answer.brokenInputs };
}
