import { once } from 'node:events';
import { Message, sessionBus } from '@jellybrick/dbus-next';
import { spawnBound } from './system';

type Answers = Record<string, (...args: any[]) => [signature: string, ...body: unknown[]]>;

export interface TestBus {
  address: string;
  /** Takes a name on the bus and answers the calls to it, as a service of the desktop does. */
  serve(name: string, answers: Answers): Promise<TestService>;
  close(): Promise<void>;
}

export interface TestService {
  signal(path: string, from: string, member: string, signature: string, ...body: unknown[]): void;
  /** Ends the service, as in a crash. */
  end(): void;
}

/** Starts a message bus of its own, without any services. */
export async function startSessionBus(): Promise<TestBus> {
  const daemon = spawnBound('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [line] = await once(daemon.stdout!, 'data');
  const address = String(line).trim();
  const ends: (() => void)[] = [];
  return {
    address,
    async serve(name, answers) {
      const bus = sessionBus({ busAddress: address });
      let ended = false;
      const end = () => {
        ended = true;
        bus.disconnect();
      };
      ends.push(end);
      bus.addMethodHandler(call => {
        // Calls still arrive while the connection closes, and an answer would fail.
        if (ended) return true;
        const answer = answers[call.member];
        if (!answer) return false;
        const [signature, ...body] = answer(...call.body);
        bus.send(Message.newMethodReturn(call, signature, body));
        return true;
      });
      await bus.requestName(name);
      return {
        signal: (path, from, member, signature, ...body) =>
          bus.send(Message.newSignal(path, from, member, signature, body)),
        end,
      };
    },
    async close() {
      for (const end of ends) end();
      const ended = once(daemon, 'exit');
      daemon.kill();
      await ended;
    },
  };
}
