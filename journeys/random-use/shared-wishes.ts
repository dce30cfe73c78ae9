import type { ProfileCopy } from "./page/profile-copies";

/**
 * What users want from profiles that several computers share. If two computers change a profile without knowing of each
 * other, either may win, and the other's settings are kept in a copy.
 */

/** The user and the profiles of a computer at a certain moment. */
export interface View {
  readonly computer: string;
  /** Id of the signed-in user, or "". */
  readonly user: string;
  readonly profiles: readonly ProfileCopy[];
}

interface Wish {
  /** The computer where a user chose it. */
  readonly at: string;
  /** The values that are right. More than one if the change may have been interrupted. */
  values: unknown[];
  former: unknown[];
  /**
   * The values before the changes of each computer. A user who chooses one again has only undone them, and another
   * computer's change wins.
   */
  readonly starts: readonly unknown[];
  isRecent: boolean;
  /** True if a user has replaced it with another value. */
  isReplaced: boolean;
}

interface Wanted {
  readonly id: string;
  readonly model: string;
  /** Id of the user, or the computer's name for the Default profile of a computer without an account. */
  readonly owner: string;
  /** The settings at the last comparison, and then those that computers have brought along at a sign-in. */
  readonly known: Readonly<Record<string, unknown>>[];
  /** By setting, the latest last. */
  readonly wishes: Map<string, Wish[]>;
  /** True if computers have changed it without knowing of each other. */
  isApart: boolean;
}

const isDefault = ({ id }: Pick<ProfileCopy, "id">) => id.startsWith("default:");
const defaultsIn = ({ profiles }: View) =>
  profiles.filter((profile) => isDefault(profile) && !profile.isPlaceholder);
const newDefault = (id: string): ProfileCopy => ({
  id,
  model: id.replace("default:", ""),
  name: "Default profile",
  owner: "",
  isPlaceholder: true,
  isReset: false,
  basis: "",
  isUnsent: true,
  settings: {},
  members: {},
});
const ownerIn = ({ user, computer }: View) => user || computer;
/** Returns a profile's key. Each user has a Default profile, and so does each computer without a signed-in user. */
const keyOf = (owner: string, id: string) => (isDefault({ id }) ? `${id} of ${owner}` : id);

/** Returns whether a value is wanted. Names may end with a number, because no two profiles have the same name. */
function isValue(setting: string, value: unknown, wanted: readonly unknown[]): boolean {
  const withoutNumber = (name: unknown) => String(name).replace(/ \d+$/, "");
  if (setting === "name") return wanted.some((name) => String(value).startsWith(withoutNumber(name)));
  return value === null || wanted.some((each) => each === null || each === undefined || each === value);
}

export class SharedWishes {
  readonly #wanted = new Map<string, Wanted>();
  readonly #views = new Map<string, View>();
  /** Settings of each revision in the accounts, by profile and revision. */
  readonly #revisions = new Map<string, ProfileCopy["settings"]>();
  /** Rows of the accounts at the last look. */
  #rows: readonly ProfileCopy[] = [];
  /** Keys of the profiles that were in an account. */
  readonly #sent = new Set<string>();
  /** Profiles that users know. Others must be copies. */
  readonly #known = new Set<string>();
  /** Profiles that the studio made for one computer's changes. Users may give them other names. */
  readonly #copies = new Set<string>();
  /** Profiles that a user has deleted since the last comparison, and Default profiles of keyboards that were reset. */
  readonly #deleted = new Set<string>();
  readonly #gone = new Set<string>();
  /** Users and models with changes that only a computer has. When the user signs in there again, they may be a copy. */
  readonly #leftBehind = new Set<string>();
  #created: { from: string; to: string } | null = null;
  /** Computers whose latest changes may be missing in their view, because their page was closed then. */
  readonly #unsure = new Set<string>();

  /** `here` returns the name of the computer that the user sits at. */
  constructor(readonly here: () => string) {}

  // ---- What users do

  set(id: string, setting: string, value: unknown): void {
    const at = this.here();
    const view = this.#views.get(at);
    // The page of a device that was just opened has a new Default profile.
    const profile =
      view?.profiles.find((profile) => profile.id === id) ?? (isDefault({ id }) && newDefault(id));
    if (!view) return;
    // Profiles record their device's own settings too. The computer may also keep other users' profiles.
    const isOwn = ({ owner }: ProfileCopy) => !owner || owner === view.user;
    for (const copy of view.profiles.filter(({ model }) => id.startsWith(`${model}:`)).filter(isOwn))
      this.#wantedFrom(ownerIn(view), copy).isApart ||= this.#isBehind(view, copy);
    if (!profile) return;
    const wanted = this.#wantedFrom(ownerIn(view), profile);
    const before = profile.settings[setting];
    const own = wanted.wishes.get(setting)?.findLast((wish) => wish.at === at && wish.isRecent);
    const isBehind = this.#isBehind(view, profile);
    // If another computer has changed the value, the page may know that by now.
    if (before === value && value !== null && !own && !isBehind) return;
    wanted.isApart ||= isBehind;
    // A user who sees a value and replaces it no longer wants it, wherever it was kept.
    for (const other of this.#wanted.values()) {
      const isSame = other.id === id;
      if (other.model !== profile.model || !(isSame || other.isApart)) continue;
      for (const wish of other.wishes.get(setting) ?? [])
        wish.isReplaced ||=
          (isSame && wish.at === at) || (other.owner === wanted.owner && wish.values.includes(before));
    }
    // The device may still have a value that was chosen on the device itself.
    const isOpen = wanted.wishes.get(setting)?.at(-1)?.values.includes(null);
    const former = own ? [...own.former, ...own.values] : [before, ...(isOpen ? [null] : [])];
    const starts = [wanted.known[0], ...this.#basesOf(profile, view)].map((settings) => settings?.[setting]);
    const wish = { at, values: [value], former, starts, isRecent: true, isReplaced: false };
    wanted.wishes.set(setting, [...(wanted.wishes.get(setting) ?? []), wish]);
  }

  /** Returns a profile as a user's account has it. */
  #inAccount(user: string, id: string): ProfileCopy | undefined {
    return this.#rows.find((row) => row.id === id && row.owner === user);
  }

  /** Returns the other computers of the same user. */
  #othersOf({ user, computer }: View): View[] {
    return [...this.#views.values()].filter((view) => view.user === user && view.computer !== computer);
  }

  /** Returns true if another computer has changed the profile, and this one doesn't know it yet. */
  #isBehind(view: View, { id, basis, isOtherWindows = false }: ProfileCopy): boolean {
    const { user } = view;
    const row = this.#inAccount(user, id);
    const wishes = [...(this.#wanted.get(keyOf(user, id))?.wishes.values() ?? [])].map((all) => all.at(-1));
    // A page may take over later what was changed on its device.
    const isOpen = ({ computer }: View) =>
      wishes.some((wish) => wish?.at === computer && wish.values.includes(null));
    const isChanged = (view: View) =>
      isOpen(view) ||
      view.profiles.some((profile) => profile.id === id && profile.isUnsent && !profile.isPlaceholder) ||
      [...this.#recent(view.computer)].length > 0 ||
      this.#unsure.has(view.computer);
    return (
      user !== "" &&
      (isOtherWindows || (row !== undefined && row.basis !== basis) || this.#othersOf(view).some(isChanged))
    );
  }

  copy(from: string, to: string): void {
    this.#created = { from, to };
  }

  forget(id: string): void {
    this.#deleted.add(id);
    for (const wanted of this.#wanted.values())
      for (const wish of wanted.id === id ? [...wanted.wishes.values()].flat() : [])
        wish.isReplaced ||= wish.at === this.here();
    // The deleted profile may have been a copy with one computer's changes.
    const profile = this.#views.get(this.here())?.profiles.find((profile) => profile.id === id);
    for (const { isApart, model, wishes } of this.#wanted.values())
      for (const [setting, all] of isApart && model === profile?.model ? wishes : [])
        for (const wish of all) wish.isReplaced ||= wish.values.includes(profile?.settings[setting]);
  }

  /** Accepts the former values too, because the page was interrupted and may not have made the latest changes. */
  interrupted(at = this.here()): void {
    for (const wish of this.#recent(at)) {
      wish.values = [...wish.former, ...wish.values];
      this.#unsure.add(at);
    }
    this.settled(at);
  }

  settled(at = this.here()): void {
    for (const wish of this.#recent(at)) wish.isRecent = false;
  }

  *#recent(at: string): Generator<Wish> {
    for (const { wishes } of this.#wanted.values())
      for (const wish of [...wishes.values()].flat()) if (wish.at === at && wish.isRecent) yield wish;
  }

  // ---- What has changed

  /** Notes what the computers and the accounts have. Call it after each step. */
  look(views: readonly View[], rows: readonly ProfileCopy[]): void {
    for (const view of views) {
      const former = this.#views.get(view.computer);
      this.#views.set(view.computer, view);
      this.#unsure.delete(view.computer);
      if (former && former.user !== view.user) this.#changeUser(former, view);
    }
    this.#rows = rows;
    for (const { owner, id, basis, settings } of rows) {
      this.#sent.add(keyOf(owner, id));
      this.#revisions.set(`${id} ${basis}`, settings);
    }
    for (const { id, name } of this.#everything()) if (name.includes(" - Copy")) this.#copies.add(id);
    for (const view of views) this.#noteTakenOver(view);
    for (const view of this.#views.values()) this.#noteSameDevice(view);
    if (this.#created) this.#noteNew(this.#created);
    this.#created = null;
  }

  /** Returns the account's settings that a computer has last got or sent. */
  #basisOf({ id, basis }: ProfileCopy): ProfileCopy["settings"] | undefined {
    return this.#revisions.get(`${id} ${basis}`);
  }

  /** Returns the account's settings of a profile, and those on which the copies on the user's computers are based. */
  #basesOf(profile: ProfileCopy, { user }: View): (ProfileCopy["settings"] | undefined)[] {
    const others = [...this.#views.values()].filter((view) => user !== "" && view.user === user);
    const copies = others.flatMap(({ profiles }) => profiles.filter(({ id }) => id === profile.id));
    return [
      this.#inAccount(user, profile.id)?.settings,
      ...[profile, ...copies].map((copy) => this.#basisOf(copy)),
    ];
  }

  /** A page may get another computer's value before it makes a user's latest change. The change then replaces it. */
  #noteTakenOver(view: View): void {
    for (const profile of view.profiles) {
      const wanted = this.#wanted.get(keyOf(ownerIn(view), profile.id));
      for (const [setting, wishes] of wanted?.wishes ?? []) {
        if (!wishes.some(({ at, isRecent }) => at === view.computer && isRecent)) continue;
        const { id, basis, formerBases = [] } = profile;
        const revisions = [basis, ...formerBases].map((each) => this.#revisions.get(`${id} ${each}`));
        const seen = [profile.settings, ...revisions].map((settings) => settings?.[setting]);
        for (const wish of wishes)
          wish.isReplaced ||= wish.at !== view.computer && wish.values.some((value) => seen.includes(value));
      }
    }
  }

  /** Notes if a user has changed a Default profile that another computer has made too, for its own device. */
  #noteSameDevice(view: View): void {
    const { user, profiles } = view;
    for (const { id, basis, isUnsent } of user ? profiles : []) {
      const wanted = this.#wanted.get(keyOf(user, id));
      // The first revision is 1. Another user's account may have the profile already.
      const wasSent = basis.startsWith(`${user} `) && !basis.endsWith(" 0");
      if (wasSent || !isUnsent || !wanted?.wishes.size) continue;
      const there = this.#othersOf(view).flatMap(defaultsIn);
      const copies = [this.#inAccount(user, id) ?? [], there.filter((copy) => copy.id === id)].flat();
      wanted.isApart ||= copies.length > 0;
      wanted.known.push(...copies.map(({ settings }) => settings));
    }
  }

  #noteNew({ from, to }: { from: string; to: string }): void {
    const view = this.#views.get(this.here());
    const profile = view?.profiles.find(({ id }) => id === to);
    if (!view || !profile) return;
    this.#known.add(to);
    const wanted = this.#wantedFrom(ownerIn(view), profile);
    const source = this.#wanted.get(keyOf(ownerIn(view), from));
    // If the user had to sign in first, it has the settings of the account's Default profile.
    wanted.isApart = source?.isApart ?? false;
    for (const [setting, wishes] of source?.wishes ?? []) {
      if (setting === "name") continue; // it has a name of its own
      const recent = wishes.filter(({ at, isRecent }) => at === view.computer && isRecent);
      const copies = structuredClone(recent);
      // What is lost then is found in the other profile.
      for (const wish of copies) wish.isReplaced ||= wanted.isApart;
      wanted.wishes.set(setting, copies);
    }
  }

  /** A Default profile belongs to the signed-in user, or else to the computer. */
  #changeUser(former: View, view: View): void {
    // The computer may not know that the account has the former user's changes.
    for (const { id, model, isUnsent } of former.user ? defaultsIn(former) : []) {
      if (!isUnsent) continue;
      this.#leftBehind.add([former.user, model].join());
      // If another user signs in here first, the changes are in a copy.
      const wanted = this.#wanted.get(keyOf(former.user, id));
      if (wanted) wanted.isApart = true;
    }
    for (const profile of defaultsIn(view)) {
      const left = this.#wanted.get(keyOf(ownerIn(former), profile.id));
      const inAccount = this.#inAccount(view.user, profile.id);
      const known = this.#wanted.get(keyOf(ownerIn(view), profile.id));
      const wanted =
        known ?? this.#wantedFrom(ownerIn(view), inAccount ? { ...profile, settings: {} } : profile);
      // If the user changes something before this computer has the account's settings, its own may win.
      known?.known.push(profile.settings);
      // Another computer's settings never reached the account, which gets this one's.
      if (known && !inAccount) known.isApart = true;
      const shared = this.#inAccount(former.user, profile.id);
      if (shared && !view.user) {
        // The device may have been getting the account's settings when the user left.
        wanted.known.push(shared.settings);
        wanted.isApart = true;
      }
      for (const [setting, wishes] of left?.wishes ?? []) {
        const own = wishes.filter(({ at, isRecent }) => at === view.computer && (!former.user || isRecent));
        if (own.length === 0) continue;
        wanted.isApart ||= known !== undefined || inAccount !== undefined;
        if (!wanted.known.includes(profile.settings)) wanted.known.push(profile.settings);
        // The user has replaced the account's value that this computer still had.
        const basis = defaultsIn(former).find(({ id }) => id === profile.id);
        const replaced = basis && this.#basisOf(basis)?.[setting];
        for (const wish of known?.wishes.get(setting) ?? [])
          wish.isReplaced ||= wish.values.includes(replaced);
        // What the account has already isn't a change there.
        const there = inAccount?.settings[setting];
        const moved = structuredClone(own).map((wish) => ({ ...wish, starts: [...wish.starts, there] }));
        // The former user's last changes may stay with that user, whose account may also have replaced them here.
        if (former.user)
          for (const wish of moved) wish.values.push(...wish.former, profile.settings[setting]);
        wanted.wishes.set(setting, [...moved, ...(wanted.wishes.get(setting) ?? [])]);
      }
      if (!former.user) this.#wanted.delete(keyOf(ownerIn(former), profile.id));
    }
  }

  #wantedFrom(owner: string, { id, model, settings }: ProfileCopy): Wanted {
    const key = keyOf(owner, id);
    const wanted = this.#wanted.get(key) ?? {
      id,
      model,
      owner,
      known: [settings],
      wishes: new Map(),
      isApart: false,
    };
    this.#wanted.set(key, wanted);
    return wanted;
  }

  // ---- What must be true when nothing happens any more

  /** Returns what isn't as the users want it. */
  compare(): string[] {
    const everything = this.#everything();
    const wanted = [...this.#wanted.values()].filter(({ id }) => !this.#deleted.has(id));
    return [
      ...this.#rows.flatMap((row) => this.#compareRow(row)),
      ...wanted.flatMap((each) => this.#findFalse(each, everything)),
      ...wanted.flatMap((each) => this.#findLost(each, everything)),
    ];
  }

  #everything(): ProfileCopy[] {
    const here = [...this.#views.values()].flatMap(({ profiles }) => profiles);
    return [...this.#rows, ...here].filter(({ isPlaceholder }) => !isPlaceholder);
  }

  #compareRow({ id, name, owner, model }: ProfileCopy): string[] {
    if (!isDefault({ id }) && this.#rows.some((other) => other.id === id && other.owner !== owner))
      return [`${name} (${id}) is in two accounts`];
    const isApart = [...this.#wanted.values()].some(
      (wanted) => wanted.model === model && wanted.owner === owner && wanted.isApart,
    );
    const isExpected = isApart || this.#leftBehind.has([owner, model].join());
    // If the same settings lose again, their copy has the same id.
    if (this.#gone.has(id) && !(isExpected && this.#copies.has(id)))
      return [`${name} (${id}) was deleted, and is back`];
    return this.#known.has(id) || isDefault({ id }) || isExpected
      ? []
      : [`No user has created ${name} (${id})`];
  }

  /** Returns true if the profile has changes that its account can't have got in their order. */
  #isApart({ isApart, wishes, owner }: Wanted): boolean {
    // Changes that didn't reach the account wait on their computer until their user signs in there again.
    const isWaiting = ({ at }: Wish) => at !== owner && this.#views.get(at)?.user !== owner;
    return isApart || [...wishes.values()].flat().some(isWaiting);
  }

  /** Returns settings that nobody has chosen for the profile. */
  #findFalse(wanted: Wanted, everything: readonly ProfileCopy[]): string[] {
    const { known, wishes, id, owner } = wanted;
    const found =
      this.#views.get(owner)?.profiles.find((profile) => profile.id === id) ??
      everything.find((copy) => copy.id === id && copy.owner === owner);
    // If a user was never online with a Default profile, it is still on its computer.
    const isAwaited = !isDefault(wanted) || this.#sent.has(keyOf(owner, id));
    if (!found) return isAwaited ? [`${id} of ${owner} is gone`] : [];
    if (found.isReset) return []; // it gets its settings with the keyboard
    const isApart = this.#isApart(wanted);
    const before = isApart ? known : known.slice(0, 1);
    const settings = [...before.flatMap((each) => Object.keys(each)), ...wishes.keys()];
    return [...new Set(settings)].flatMap((setting) => {
      const chosen = wishes.get(setting) ?? [];
      const values = before.map((each) => each[setting]);
      const allowed = isApart
        ? [...values, ...chosen.flatMap(({ values }) => values)]
        : (chosen.at(-1)?.values ?? values);
      const value = found.settings[setting];
      return isValue(setting, value, allowed)
        ? []
        : [`${setting} of ${found.name} (${id} of ${owner}) is ${value}, not ${allowed.join(" or ")}`];
    });
  }

  /** Returns settings that a user chose on one of several computers, and that no profile has any more. */
  #findLost(wanted: Wanted, everything: readonly ProfileCopy[]): string[] {
    const { wishes, id, model, owner } = wanted;
    if (!this.#isApart(wanted)) return [];
    const isCopy = (copy: ProfileCopy) => !this.#known.has(copy.id) || this.#copies.has(copy.id);
    const places = everything.filter((copy) => copy.model === model && (copy.id === id || isCopy(copy)));
    const isKept = (setting: string, { values, starts, isReplaced }: Wish) =>
      isReplaced ||
      values.some((value) => starts.includes(value)) ||
      places.some((copy) => isValue(setting, copy.settings[setting], values));
    return [...wishes].flatMap(([setting, chosen]) => {
      const lost = chosen.filter((wish) => setting !== "name" && !isKept(setting, wish));
      const where = `${setting} of ${id} of ${owner}`;
      return lost.map(({ at, values }) => `${where} was set to ${values.join(" or ")} at ${at}, and is lost`);
    });
  }

  /** Makes the current settings the wanted ones. */
  adopt(): void {
    const former = [...this.#wanted.values()];
    const everything = this.#everything();
    this.#wanted.clear();
    for (const copy of everything) if (copy.owner) this.#wantedFrom(copy.owner, copy);
    for (const view of this.#views.values())
      for (const profile of view.user ? [] : defaultsIn(view)) this.#wantedFrom(view.computer, profile);
    for (const { id, owner, model, wishes } of former) {
      const wanted = this.#wanted.get(keyOf(owner, id));
      if (!wanted && wishes.size > 0) this.#leftBehind.add([owner, model].join());
      for (const [setting, all] of wanted ? wishes : []) {
        const value = wanted?.known[0]?.[setting];
        // The profile may take over later what was changed on the device itself.
        const isOpen = all.at(-1)?.values.includes(null) ?? false;
        // The account doesn't have these changes yet. It may get those too that a user has replaced in another profile.
        const waiting = all
          .filter(({ at }) => this.#views.get(at)?.user !== owner)
          .filter(({ at, values }) => at === owner || values.some((each) => !isValue(setting, value, [each])))
          .map((wish) => (wish.at === owner ? { ...wish, values: [value] } : wish));
        wanted?.wishes.set(setting, isOpen ? all.slice(-1) : waiting);
        // It may have lost against another computer's changes, and is in a copy.
        if (wanted) wanted.isApart ||= waiting.some(({ at }) => at !== owner);
      }
    }
    for (const { id } of everything) this.#known.add(id);
    // Default profiles can only be reset. One that still waits for its keyboard comes back with it.
    for (const id of this.#deleted)
      if (!isDefault({ id }) && !everything.some((copy) => copy.id === id)) this.#gone.add(id);
    this.#deleted.clear();
  }
}
