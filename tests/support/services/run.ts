/*
 * Starts the services, fills the account with sample data and runs the built workbench as a child
 * process. The services are stopped last, after the child has exited, because it depends on them
 * while it runs.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Turn } from '../scriptedModel';
import { startServices } from '.';

/** The workbench by hand, with stand-ins for everything on the internet. */
const services = await startServices();
/**
 * Passes itself to `play` again on each turn, so that one answer serves any number of turns.
 */
const answer: Turn = () => {
  services.model.play(answer);
  return 'This is the answer of a stand-in. It says the same to everything.';
};
services.model.play(answer);
services.browser.events.on('opened', address => {
  services.browser.visit(address, { headless: false }).catch(error => console.error(error.message));
});

const lastDay = new Date(Date.now() + 30 * 86_400_000).toISOString();
services.account.reward = { campaignCode: 'reward', credits: 500, claimDeadline: lastDay };
services.account.resets = [{ campaignCode: 'reset', expiresAt: lastDay }];
services.account.banners = ['teal', 'indigo'].map(color => ({
  imageUrl: `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 5"><rect width="16" height="5" fill="${color}"/></svg>`,
  activityDescription: `A ${color} banner`,
}));

const { email, password } = services.codingPlan;
console.log(`The coding plan knows ${email} with the password "${password}".`);

/**
 * `services.env` is spread last, so its values win over inherited ones of the same name.
 */
const workbench = spawn(process.execPath, ['dist/main/index.js'], {
  env: { ...process.env, ...services.env },
  stdio: 'inherit',
});
// Ctrl+C reaches the workbench too, which ends in good order.
process.on('SIGINT', () => {});
// Ends only the child. Its exit lets the `await` below continue to `services.stop`.
process.on('SIGTERM', () => workbench.kill());
await once(workbench, 'exit');
await services.stop().catch(error => console.warn(error.message));
