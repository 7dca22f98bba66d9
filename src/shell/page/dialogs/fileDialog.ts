import type { DialogRequest, FileDialogKind, FolderEntry, FolderListing } from '../../wire';
import { element, fill } from './elements';
import { FileList } from './fileList';

type Request = Extract<DialogRequest, { kind: FileDialogKind }>;

export interface Disk {
  list(path: string): Promise<FolderListing>;
  createFolder(parent: string, name: string): Promise<string>;
}

/** Whether the file has one of these extensions. "*" and an empty list accept all. */
export function passes(name: string, extensions: string[]): boolean {
  if (extensions.length === 0 || extensions.includes('*')) return true;
  const lower = name.toLowerCase();
  return extensions.some(extension => lower.endsWith(`.${extension.toLowerCase().replace(/^\./, '')}`));
}

export function fileDialog(request: Request, disk: Disk, answer: (paths: string[] | null) => void) {
  const { kind, title, texts, filters, places } = request;
  const language = texts.cancel === 'Cancel' ? 'en' : 'zh';
  const saving = kind === 'save';
  let folder: FolderListing = { path: '', entries: [] };
  let replacing = '';
  let walks = 0;

  const text = (key: string, name = '') => fill(texts[key] ?? key, name);
  const button = (label: string, onclick: () => void, settings = {}) =>
    element('button', { type: 'button', onclick, ...settings }, label);

  const list = new FileList(text('content'), kind === 'files', language, {
    changed: () => {
      path.value = folder.path;
      follow();
    },
    activated: entry => (entry.isFolder && list.selected.length < 2 ? go(entry.path) : choose()),
    left: () => folder.parent && go(folder.parent),
  });
  const path = element('input', { '@aria-label': text('path'), spellcheck: false, autocomplete: 'off' });
  const name = element('input', { className: 'name', '@aria-label': text('fileName'), spellcheck: false });
  name.autofocus = true;
  const hidden = element('input', { type: 'checkbox', onchange: () => draw() });
  const types = element(
    'select',
    { '@aria-label': text('fileType'), onchange: () => draw() },
    ...filters.map(filter => element('option', {}, filter.name)),
  );
  const note = element('div', { className: 'note', '@role': 'alert' });
  const up = button('↑', () => folder.parent && go(folder.parent), { title: text('up'), '@aria-label': text('up') });
  const main = element('button', { className: 'main' }, '');
  const shortcuts = places.map(place => button(place.name, () => go(place.path), { title: place.path }));

  const newFolder = element('input', {
    '@aria-label': text('newFolderName'),
    placeholder: text('newFolderName'),
    hidden: true,
  });
  const create = button(text('newFolder'), () => {
    newFolder.hidden = !newFolder.hidden;
    newFolder.value = '';
    if (!newFolder.hidden) newFolder.focus();
  });

  const complain = (error: unknown) => {
    note.textContent = error instanceof Error ? error.message : String(error);
  };

  const chosenExtensions = () => filters[types.selectedIndex]?.extensions ?? [];

  function shown(): FolderEntry[] {
    const extensions = chosenExtensions();
    return folder.entries.filter(entry => {
      if (entry.name.startsWith('.') && !hidden.checked) return false;
      return entry.isFolder || (kind !== 'directory' && passes(entry.name, extensions));
    });
  }

  function draw(): void {
    const nothing = folder.entries.length && kind !== 'directory' ? text('noMatch') : text('empty');
    list.show(shown(), nothing);
    follow();
  }

  /** Opens a folder. Returns whether it exists. Until then the path field shows its name. */
  async function go(wanted: string): Promise<boolean> {
    const walk = ++walks;
    path.value = wanted;
    // The user may have chosen another folder or continued to type.
    const isPassed = () => walk !== walks || path.value !== wanted;
    let found: FolderListing;
    try {
      found = await disk.list(wanted);
    } catch (error) {
      if (!isPassed()) complain(error);
      return false;
    }
    if (isPassed()) return false;
    // A folder can take long to read, and the user may already have entered a name.
    const isNamed = !folder.path && name.value !== '';
    folder = found;
    note.textContent = '';
    path.value = folder.path;
    up.disabled = !folder.parent;
    for (const [i, shortcut] of shortcuts.entries()) {
      shortcut.setAttribute('aria-current', String(places[i]!.path === folder.path));
    }
    draw();
    if (!folder.named || isNamed) return true;
    if (saving) name.value = folder.named;
    list.select(folder.named);
    if (saving || (list.selected.length && kind !== 'directory')) return true;
    path.value = wanted;
    const isThere = folder.entries.some(entry => entry.name === folder.named);
    const fault = !isThere ? 'missing' : kind === 'directory' ? 'noFolder' : 'noMatch';
    note.textContent = text(fault, wanted);
    follow();
    return false;
  }

  /** What was typed as the path, or is on its way, counts before what the list still shows. */
  const arrive = async () => path.value === folder.path || go(path.value);

  /** Updates the main button and the name after a new selection. */
  function follow(): void {
    replacing = '';
    const [entry] = list.selected;
    if (saving) {
      if (entry && !entry.isFolder) name.value = entry.name;
      main.textContent = text('save');
    } else if (kind === 'directory') {
      main.textContent = entry ? text('chooseNamed', entry.name) : text('choose');
    } else {
      main.textContent = text('open');
      const hadFocus = main.matches(':focus');
      main.disabled = !entry && path.value === folder.path;
      if (main.disabled && hadFocus) list.root.focus(); // else it would leave the dialog
    }
  }

  async function choose(): Promise<void> {
    if (!(await arrive())) return;
    const { selected } = list;
    if (saving) {
      save();
    } else if (kind === 'directory') {
      answer([selected[0]?.path ?? folder.path]);
    } else if (selected.length === 1 && selected[0]!.isFolder) {
      go(selected[0]!.path);
    } else {
      const files = selected.filter(entry => !entry.isFolder);
      if (files.length) answer(files.map(entry => entry.path));
    }
  }

  /** Adds the extension before asking whether to replace an existing file. */
  function completeName(typed: string): string {
    const isFolder = folder.entries.some(entry => entry.isFolder && entry.name === typed);
    const extensions = chosenExtensions();
    return isFolder || passes(typed, extensions) ? typed : `${typed}.${extensions[0]}`;
  }

  function save(): void {
    const typed = name.value.trim();
    if (!typed) {
      name.focus();
      return;
    }
    const separator = folder.path.includes('\\') ? '\\' : '/';
    const within = (path: string) => (folder.path.endsWith(separator) ? folder.path : folder.path + separator) + path;
    // Open a typed path first, to know whether the file exists there.
    if (typed.includes('/') || typed.includes(separator)) {
      go(/^([\\/~]|[a-z]:)/i.test(typed) ? typed : within(typed));
      return;
    }
    const wanted = completeName(typed);
    const taken = folder.entries.find(entry => entry.name === wanted);
    if (taken?.isFolder) {
      go(taken.path);
    } else if (taken && replacing !== wanted) {
      note.textContent = text('replaceQuestion', wanted);
      main.textContent = text('replace');
      replacing = wanted;
    } else {
      answer([within(wanted)]);
    }
  }

  async function createNamed(): Promise<void> {
    if (!(await arrive())) return;
    try {
      await go(await disk.createFolder(folder.path, newFolder.value));
      newFolder.hidden = true;
      list.root.focus();
    } catch (error) {
      complain(error);
    }
  }

  const onEnter = (field: HTMLInputElement, act: () => void) =>
    field.addEventListener('keydown', event => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      act();
    });
  onEnter(path, () => go(path.value).then(isThere => isThere && list.root.focus()));
  path.addEventListener('input', () => (list.selected.length ? draw() : follow()));
  onEnter(newFolder, createNamed);
  name.addEventListener('input', () => {
    replacing = '';
    main.textContent = text('save');
  });

  const form = element(
    'form',
    {
      onsubmit: (event: Event) => {
        event.preventDefault();
        choose();
      },
    },
    element('h1', { id: 'title' }, title),
    element(
      'div',
      { className: 'bar' },
      up,
      path,
      kind !== 'file' && kind !== 'files' && newFolder,
      kind !== 'file' && kind !== 'files' && create,
    ),
    element('nav', { '@aria-label': text('places') }, ...shortcuts),
    list.root,
    note,
    element(
      'footer',
      {},
      element('label', {}, hidden, text('showHidden')),
      saving ? name : element('span', { className: 'gap' }),
      // With a single kind there is nothing to choose, and the name needs the room.
      filters.length > (saving ? 1 : 0) && types,
      button(text('cancel'), () => answer(null)),
      main,
    ),
  );
  const box = element('dialog', { className: 'files', '@aria-labelledby': 'title' }, form);
  go(request.start).then(() => saving || list.root.focus());
  return { box, leave: () => answer(null) };
}
