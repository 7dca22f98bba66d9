import { randomInt } from 'node:crypto';
import { vi } from 'vitest';

// Every gateway looks for its port from the same one upwards. Tests that run beside another copy of the program would
// take it from each other, between the look and the start.
const DEFAULT_GATEWAY_PORT = randomInt(20_000, 32_000);

vi.mock('@main/engine/gateway/port', async original => ({ ...(await original<object>()), DEFAULT_GATEWAY_PORT }));
