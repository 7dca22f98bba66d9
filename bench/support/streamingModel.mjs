// A model in a process of its own, so that its work does not count: each of its answers of 100 KB takes ten seconds.
import { loadSources } from './sources.mjs';

const { startScriptedModel } = await loadSources("export { startScriptedModel } from '@support/scriptedModel';");
const piece = 'Some words of the answer. '.repeat(10).slice(0, 250);
const answer = Array.from({ length: 400 }, () => [{ text: piece }, { pause: 25 }]).flat();
const model = await startScriptedModel(Array.from({ length: 100 }, () => answer));
process.send(model.url);
process.once('disconnect', () => process.exit());
