import { createHash, randomBytes } from 'node:crypto';

/** Ids of tool calls that every provider accepts: one of them wants exactly nine letters and digits. */
const LENGTH = 9;

const toId = (bytes: Buffer) =>
  BigInt(`0x${bytes.toString('hex')}`)
    .toString(36)
    .slice(-LENGTH)
    .padStart(LENGTH, '0');

export const newCallId = () => toId(randomBytes(16));

/** Replaces the id that another provider has given. The same id always has the same replacement. */
export const callIdFor = (id: string) => toId(createHash('sha256').update(id).digest());
