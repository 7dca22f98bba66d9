/*
 * Carries out the tool calls of one answer and puts their results into the transcript.
 * runToolCalls cuts the calls into groups and starts runCall for each call of a group; runCall
 * refuses or executes it and hands back a function that stores and announces the result. This
 * split lets tools finish in any order while the transcript keeps the order of the calls. A
 * failing tool gives an error result, but a failure to store is thrown.
 */
import { getPlanModeBlockedToolReason } from '@shared/cowork/planMode/toolGate';
import { errorText } from '@shared/errorText';
import { type TextBlock, TOOL_UPDATE_INTERVAL_MS, TOOL_UPDATE_MAX_CHARS, type ToolCallBlock } from '@shared/runtime';
import { callInWords } from '../helpers/words';

import { StopReason } from '../models/call';
import { textBlock, toolCallsOf } from '../sessions/message';
import { failure } from '../tools/results';
import type { Tool, ToolContext, ToolResult } from '../tools/types';
import type { Answer } from './askModel';
import { inputProblem } from './checkInput';
import { cutToRoom } from './context/Room';
import { storeImage } from './images';
import type { RunScene } from './scene';

/** After a stop, wait this long for a tool to return. */
const STOP_GRACE_MS = 500;

/** Runs the tool calls of an answer. Neighbouring calls that only read run in parallel, others one by one. */
export async function runToolCalls(scene: RunScene, answer: Answer): Promise<void> {
  const calls = toolCallsOf(answer.message);
  const isSideBySide = (call?: ToolCallBlock) => toolOf(scene, call?.name)?.sideBySide === true;
  for (let at = 0; at < calls.length; ) {
    scene.run.stopped.throwIfAborted();
    let end = at + 1;
    // For read, read, write, read the groups are 0 to 1, 2, and 3. Past the last call there is no
    // name, so no tool is found and the group ends.
    while (isSideBySide(calls[at]) && isSideBySide(calls[end])) end++;
    // Parallel calls end in any order, but results are stored in the order of the calls.
    const started = calls.slice(at, end).map(call => runCall(scene, answer, call));
    // A result that can't be stored must not keep the others of its group from being stored, so
    // the first error waits until the end.
    const failures: unknown[] = [];
    for (const call of started) {
      const tell = await call;
      try {
        tell();
      } catch (error) {
        failures.push(error);
      }
    }
    if (failures.length) throw failures[0];
    at = end;
  }
  // A stop during the last group would otherwise go unnoticed, as no further pass follows.
  scene.run.stopped.throwIfAborted();
}

const toolOf = ({ tools }: RunScene, name?: string) => tools.find(tool => tool.name === name);

/** Runs a call. The returned function stores the result and sends its event. */
async function runCall(scene: RunScene, answer: Answer, call: ToolCallBlock): Promise<() => void> {
  const { run, events } = scene;
  const blocked = run.request.readOnly && blockedReason(scene, call);
  if (blocked) {
    const words = `Not run: ${blocked}. This request may only look, not change anything. Go on without it.`;
    // No start event went out for this call, so its refusal goes to the transcript without an
    // event.
    return () => void keep(scene, call, failure(words));
  }
  events.tool({ phase: 'start', toolCallId: call.id, name: call.name, args: call.arguments });
  // refusalOf has already answered calls to unknown tools, so execute is sure of its tool.
  const result = refusalOf(scene, answer, call) ?? (await execute(scene, toolOf(scene, call.name)!, call));
  const { details } = result;
  const tell = (content: TextBlock[], isError: boolean) =>
    events.tool({
      phase: 'result',
      toolCallId: call.id,
      name: call.name,
      args: call.arguments,
      result: { content, ...(details && { details }) },
      isError,
    });
  return () => {
    try {
      tell(keep(scene, call, result), result.isError === true);
    } catch (error) {
      // Clients have seen the call begin, so they must see it end, even if the result can't be stored.
      tell([textBlock(errorText(error))], true);
      throw error;
    }
    // Waits until the result is stored and sent; a failed store skips it.
    result.afterwards?.();
  };
}

function blockedReason(scene: RunScene, { name, arguments: input }: ToolCallBlock): string | undefined {
  if (toolOf(scene, name)?.changes) return `the server of ${name} says that this tool changes something`;
  return getPlanModeBlockedToolReason(name, input);
}

/**
 * The checks build on each other: the tool must exist before its parameters can be read, and the
 * input must have been parsed before it can be held against them.
 */
function refusalOf(scene: RunScene, { message, brokenInputs }: Answer, call: ToolCallBlock): ToolResult | undefined {
  const tool = toolOf(scene, call.name);
  if (!tool) {
    return failure(
      `There is no tool "${call.name}". The tools are: ${scene.tools.map(({ name }) => name).join(', ')}.`,
    );
  }
  const broken = brokenInputs.get(call.id);
  if (broken !== undefined) {
    const cut =
      message.stopReason === StopReason.Length
        ? 'was cut at the output limit; send less at a time'
        : 'is not a JSON object';
    return failure(`The input of ${call.name} ${cut}. It began: ${broken.slice(0, 200)}`);
  }
  const problem = inputProblem(tool.parameters, call.arguments);
  return problem ? failure(`The input of ${call.name} is wrong: ${problem}.`) : undefined;
}

async function execute(scene: RunScene, tool: Tool, call: ToolCallBlock): Promise<ToolResult> {
  const { run, helpers, sessionKey, agent, cwd, model } = scene;
  run.doing = callInWords(call.name, call.arguments);
  const updates = updatesOf(scene, call);
  const context: ToolContext = {
    sessionKey,
    taskKey: run.taskKey,
    agentId: agent.id,
    runId: run.id,
    jobId: run.jobId,
    toolCallId: call.id,
    cwd,
    readOnly: run.request.readOnly === true,
    stopped: run.stopped,
    steered: run.steered,
    helpers,
    seesImages: model.seesImages,
    update: updates.take,
  };
  // A rejected tool ends as an error result, so the model can react and the run goes on.
  const given = tool.run(call.arguments, context).catch(error => failure(`${tool.name} failed: ${errorText(error)}`));
  const patience = waitForStop(run.stopped);
  try {
    // A tool that returns 200 ms after a stop still has its result kept. One that needs 800 ms
    // loses to the failure at 500 ms, though its work may go on unobserved.
    return await Promise.race([given, patience.over]);
  } finally {
    patience.end();
    updates.end();
    run.doing = '';
  }
}

/** Gives up waiting for a tool that ignores a stop. */
function waitForStop(stopped: AbortSignal) {
  let timer: NodeJS.Timeout | undefined;
  let begin = () => {};
  const over = new Promise<ToolResult>(resolve => {
    begin = () => {
      timer = setTimeout(() => resolve(failure('Stopped.')), STOP_GRACE_MS);
    };
  });
  stopped.addEventListener('abort', begin, { once: true });
  return {
    over,
    end() {
      stopped.removeEventListener('abort', begin);
      clearTimeout(timer);
    },
  };
}

/** Sends the end of the tool's output at intervals. */
function updatesOf({ events }: RunScene, call: ToolCallBlock) {
  let newest: string | undefined;
  let timer: NodeJS.Timeout | undefined;
  let ended = false;
  // If text b replaces text a before the first timer fires, only b is sent. Text that comes during
  // the interval waits for its end, and an interval without new text ends the chain, so the next
  // text goes out without delay.
  const send = () => {
    timer = undefined;
    if (newest === undefined) return;
    const content = [textBlock(newest.slice(-TOOL_UPDATE_MAX_CHARS))];
    newest = undefined;
    events.tool({ phase: 'update', toolCallId: call.id, name: call.name, args: call.arguments, result: { content } });
    timer = setTimeout(send, TOOL_UPDATE_INTERVAL_MS);
  };
  return {
    take(text: string) {
      if (ended) return;
      newest = text;
      timer ??= setTimeout(send, 0);
    },
    end() {
      // A tool that ignored the stop may still report output, which must not start a new timer.
      ended = true;
      clearTimeout(timer);
    },
  };
}

/** Stores the result and returns its text for the event. */
function keep(scene: RunScene, call: ToolCallBlock, { content, details, isError = false }: ToolResult): TextBlock[] {
  const { services, sessionKey, transcript } = scene;
  const blocks = content.map(part =>
    part.type === 'text'
      ? textBlock(cutToRoom(scene, part.text))
      : storeImage(services.sessions.mediaDir(sessionKey), part.name, part.mimeType, part.data),
  );
  transcript.append({
    role: 'toolResult',
    toolCallId: call.id,
    toolName: call.name,
    content: blocks,
    isError,
    timestamp: Date.now(),
    ...(details && { details }),
  });
  // Images are in the transcript as blocks of their own, and the event carries text alone.
  return blocks.filter((block): block is TextBlock => block.type === 'text');
}
