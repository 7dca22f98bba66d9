import type { ParsedDocument } from './parsedDocument';

/** Around texts that were moved, marked by a program, or written in another direction. */
const WRAPPERS = ['moveTo', 'customXml', 'bdo', 'dir'];
const SKIPPED = ['fldSimple', ...WRAPPERS].map(name => `*|${name}`).join();

/** The parser passes over some elements with all that stands in them. In another form it reads them. */
export function restoreSkippedElements({ parts }: ParsedDocument): void {
  for (const part of parts) {
    const source = part._xmlDocument;
    delete part._xmlDocument;
    const skipped = [...(source?.querySelectorAll(SKIPPED) ?? [])];
    if (skipped.length === 0) continue;
    for (const element of skipped) {
      element.replaceWith(...(element.localName === 'fldSimple' ? complexFieldOf(element) : element.children));
    }
    part.parseXml!(source!.documentElement);
  }
}

function complexFieldOf(field: Element): Element[] {
  const namespace = field.namespaceURI;
  const create = (name: string) => field.ownerDocument.createElementNS(namespace, `w:${name}`);
  const runWith = (child: Element) => {
    const run = create('r');
    run.append(child);
    return run;
  };
  const part = (kind: string) => {
    const element = create('fldChar');
    element.setAttributeNS(namespace, 'w:fldCharType', kind);
    return runWith(element);
  };
  const instruction = create('instrText');
  instruction.textContent = field.getAttributeNS(namespace, 'instr');
  return [part('begin'), runWith(instruction), part('separate'), ...field.children, part('end')];
}
