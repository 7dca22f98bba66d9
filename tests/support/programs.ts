import { randomInt } from 'node:crypto';

// Every gateway looks for its port from here upwards. Lanes of tests would take ports from each other between the look
// and the start, so each has a range of its own. It is drawn, since another copy of the program may be tested meanwhile.
const lane = Number(process.env.VITEST_POOL_ID);
process.env.CRUBELAI_GATEWAY_PORT = String(randomInt(20, 32) * 1_000 + (lane % 10) * 100);

// The runtime asks a provider again after this time, and doubles it each time.
process.env.OPENCLAW_RETRY_PAUSE_MS = '20';
