/** An object that another program offers on the bus. */
export interface BusObject {
  name: string;
  path: string;
  interface: string;
}

/** A call of another program to an object of ours. */
export interface BusCall {
  interface: string;
  member: string;
  body: any[];
}

/** Returns the signature and the values of the answer, or undefined if the object has no such member. */
export type BusAnswer = (call: BusCall) => [signature: string, ...body: unknown[]] | undefined;

const BUS: BusObject = {
  name: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

const PATIENCE_MS = 5_000;

/** Connects to the programs of a Linux desktop. Neither the library nor the connection is needed before the first call. */
export class SessionBus {
  private connection: ReturnType<typeof connect> | undefined;

  constructor(private readonly address?: string) {}

  /** Returns what the object answers. Fails if there is no bus, no such object, or no answer for some seconds. */
  async call(object: BusObject, member: string, signature = '', body: unknown[] = []): Promise<unknown[]> {
    const { bus, broken, Message } = await this.connect();
    const message = new Message({
      destination: object.name,
      path: object.path,
      interface: object.interface,
      member,
      signature,
      body,
    });
    let timer: NodeJS.Timeout | undefined;
    // After the end of the bus, calls are never answered.
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error(`${object.name} does not answer.`)), PATIENCE_MS);
    });
    try {
      const answer = await Promise.race([bus.call(message), broken, late]);
      return answer?.body ?? [];
    } finally {
      clearTimeout(timer);
    }
  }

  /** Passes on the object's signals. */
  async listen(object: BusObject, heard: (member: string, body: unknown[]) => void): Promise<void> {
    await this.subscribe(object, '', heard);
  }

  /** Tells when another program, or none, offers the object from now on. Without an owner the text is empty. */
  async watchOwner({ name }: BusObject, changed: (owner: string, previousOwner: string) => void): Promise<void> {
    await this.subscribe(BUS, `,member='NameOwnerChanged',arg0='${name}'`, (member, [of, previousOwner, owner]) => {
      if (member === 'NameOwnerChanged' && of === name) changed(owner as string, previousOwner as string);
    });
  }

  /** Offers an object to other programs. */
  async serve(path: string, answer: BusAnswer): Promise<void> {
    const { bus, Message } = await this.connect();
    bus.addMethodHandler(call => {
      if (call.path !== path) return false;
      const answered = answer({ interface: call.interface, member: call.member, body: call.body });
      if (!answered) return false;
      const [signature, ...body] = answered;
      bus.send(Message.newMethodReturn(call, signature, body));
      return true;
    });
  }

  /** Tells other programs that an object of ours has changed. */
  async signal(path: string, from: string, member: string, signature = '', ...body: unknown[]): Promise<void> {
    const { bus, Message } = await this.connect();
    bus.send(Message.newSignal(path, from, member, signature, body));
  }

  async close(): Promise<void> {
    const connection = await this.connection?.catch(() => undefined);
    connection?.bus.disconnect();
  }

  private async subscribe(object: BusObject, filter: string, heard: (member: string, body: unknown[]) => void) {
    const { bus, MessageType } = await this.connect();
    bus.on('message', message => {
      if (message.type !== MessageType.SIGNAL) return;
      if (message.interface !== object.interface || message.path !== object.path) return;
      // A signal can arrive in one packet with the answer it refers to. Let the caller see the answer first.
      setImmediate(heard, message.member, message.body);
    });
    const rule = `type='signal',sender='${object.name}',path='${object.path}',interface='${object.interface}'${filter}`;
    await this.call(BUS, 'AddMatch', 's', [rule]);
  }

  private connect() {
    this.connection ??= connect(this.address);
    return this.connection;
  }
}

async function connect(busAddress: string | undefined) {
  const { sessionBus, Message, MessageType } = await import('@jellybrick/dbus-next');
  const bus = sessionBus({ busAddress });
  const broken = new Promise<never>((_, reject) => {
    // The library has no type for this event, but an error that nobody listens to would end the program.
    (bus as NodeJS.EventEmitter).on('error', reject);
  });
  broken.catch(() => undefined);
  return { bus, broken, Message, MessageType };
}
