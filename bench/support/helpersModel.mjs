// A model in a process of its own, so that its work does not count. An agent that is told to "hand on" gets four
// helpers; everybody else says a long answer in four seconds.
import { loadSources } from './sources.mjs';

const { startScriptedModel } = await loadSources("export { startScriptedModel } from '@support/scriptedModel';");
const answer = Array.from({ length: 160 }, () => [
  { text: 'Some words of the answer. '.repeat(4) },
  { pause: 25 },
]).flat();
const helpers = Array.from({ length: 4 }, (_, at) => ({ tool: 'sessions_spawn', input: { task: `Part ${at}` } }));
const turn = ({ body }) => {
  const latest = body.messages.at(-1);
  return latest.role === 'user' && /hand on/.test(latest.content) ? helpers : answer;
};
const model = await startScriptedModel(Array.from({ length: 500 }, () => turn));
process.send(model.url);
process.once('disconnect', () => process.exit());
