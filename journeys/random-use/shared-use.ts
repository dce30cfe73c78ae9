import type { Computer } from "./computer";
import { Breach, type Run, sitDown } from "./journey";
import type { Catalog, FamilyName } from "./page";
import type { ProfileCopy, ProfileRow } from "./page/profile-copies";
import type { SharedAccounts } from "./shared-accounts";
import { SharedWishes, type View } from "./shared-wishes";

export const PLACES = ["home", "office", "laptop"] as const;
/** Time after which a computer has sent its changes and got those of the others. */
const REST_MS = 6000;
/**
 * Number of comparisons after which a difference counts as a fault. After a failure, the account client waits for a minute
 * until it tries to renew a session again.
 */
const LOOKS = 14;

/** One run of random use on several computers with the same accounts. The user goes from one to the other. */
export class SharedUse implements Run {
  readonly story: string[] = [];
  /** Text of an exported profile, which the user carries along. */
  file = "";
  readonly wishes = new SharedWishes(() => this.#nameOf(this.computer));
  readonly #computers: readonly Computer[];
  #which = 0;
  /** Users' names by id. */
  readonly #people = new Map<string, string>();
  /** Number of entries in each computer's log at the last look. */
  readonly #logged = new Map<Computer, number>();
  /** Profiles of the accounts by user, id and revision. */
  readonly #rows = new Map<string, ProfileCopy>();

  private constructor(
    readonly accounts: SharedAccounts,
    readonly family: FamilyName,
    readonly catalog: Catalog,
    count: number,
  ) {
    this.#computers = accounts.computers.slice(0, count);
  }

  /** Begins on new computers, with one of the family's devices at each. */
  static async begin(
    accounts: SharedAccounts,
    family: FamilyName,
    catalog: Catalog,
    count: number,
  ): Promise<SharedUse> {
    const use = new SharedUse(accounts, family, catalog, count);
    accounts.reset();
    for (const computer of accounts.computers.slice(count)) await computer.close();
    await Promise.all(use.#computers.map((computer) => sitDown(computer, family)));
    return use;
  }

  get computer(): Computer {
    return this.#computers[this.#which % this.#computers.length] as Computer;
  }

  /** Sits down at another computer, and opens the studio if it was closed. */
  async goTo(which: number): Promise<void> {
    this.#which = which;
    if (!this.computer.isOpen) await this.computer.open();
  }

  /** Does the same on each computer. */
  async everywhere(deed: string): Promise<void> {
    const act = ([family, deed]: readonly [FamilyName, string]) => user.do(family, deed, {});
    for (const computer of this.#computers) await computer.do(act, [this.family, deed] as const);
    await this.#look();
  }

  /**
   * While the server doesn't renew a session, the account client waits longer and longer before it asks again, until half
   * a minute has passed. If the clock is set back then, it goes on waiting for as long as the server was away.
   */
  prevents(deed: string): string {
    const { refused, offline } = this.accounts;
    const isAway = refused.has(this.computer) || offline.has(this.computer);
    return isAway && deed.startsWith("set the computer's clock") ? "the account's server is away" : "";
  }

  async pass(milliseconds: number): Promise<void> {
    await this.accounts.pass(milliseconds);
    await this.#look();
  }

  /** Brings all computers online and compares them until nothing differs. Throws a `Breach` if a difference remains. */
  async compare({ isLast } = { isLast: false }): Promise<void> {
    this.accounts.recover();
    for (const computer of this.#computers) {
      if (!computer.isOpen) await computer.open();
      await computer.do(() => {
        user.slowDown();
        dispatchEvent(new Event("online"));
      });
    }
    let faults = await this.#lookAgain();
    for (let looks = 1; faults.length > 0 && looks < LOOKS; looks += 1) faults = await this.#lookAgain();
    // Pages take over once what was changed on the devices themselves. Then they must come to rest.
    if (faults.length === 0 && isLast && (await this.#reloadAll()).length > 0)
      faults = [...this.wishes.compare(), ...(await this.#reloadAll())];
    if (faults.length === 0) return this.wishes.adopt();
    const logs = this.#computers.map(async (computer) => {
      const logged = await computer.do(() => user.logged(-8));
      return `${this.#nameOf(computer)}'s log: ${logged.join(" | ")}`;
    });
    const text = [...faults, "", ...this.story, "", ...(await Promise.all(logs))].join("\n");
    throw new Breach([...this.#people].reduce((text, [id, name]) => text.replaceAll(id, name), text));
  }

  async #lookAgain(): Promise<string[]> {
    const { accounts, family, wishes } = this;
    const before = accounts.revisions();
    const comeBack = async (family: FamilyName) => {
      await user.comeBack(family);
      document.dispatchEvent(new Event("visibilitychange"));
    };
    await Promise.all(this.#computers.map((computer) => computer.do(comeBack, family)));
    await accounts.pass(REST_MS);
    const { views, rows } = await this.#look();
    const faults = [...views.flatMap((view) => compareWithAccount(view, rows)), ...wishes.compare()];
    if (before !== accounts.revisions()) faults.push("The profiles in the accounts are still changing");
    return faults.length > 0 ? faults : this.#comparePages();
  }

  /**
   * Reloads all pages twice: they then read their devices, and save what they show when they are left. Returns the
   * settings that have changed then. Pages may save that they show another layer.
   */
  async #reloadAll(): Promise<string[]> {
    const { rows: before } = await this.#look();
    for (let times = 0; times < 2; times += 1) {
      await Promise.all(this.#computers.map((computer) => computer.reload()));
      await this.accounts.pass(REST_MS);
    }
    const { rows: after } = await this.#look();
    const isIn = (rows: readonly ProfileCopy[], { id, owner }: ProfileCopy) =>
      rows.find((row) => row.id === id && row.owner === owner);
    return [...before, ...after.filter((row) => !isIn(before, row))].flatMap((row) => {
      const changed = differingMembers(isIn(before, row), isIn(after, row)).filter(
        (name) => name !== "layer",
      );
      return changed.length > 0
        ? [`${row.name} (${row.id}) changes in the account when pages are reloaded: ${changed}`]
        : [];
    });
  }

  async #comparePages(): Promise<string[]> {
    const faults: string[] = [];
    for (const computer of this.#computers) {
      const { differences } = await computer.do(() => user.compare());
      // The account's client reports a lost connection there.
      const errors = computer.errors.filter((text) => !text.includes("Failed to fetch"));
      faults.push(...[...differences, ...errors].map((text) => `${this.#nameOf(computer)}: ${text}`));
    }
    return faults;
  }

  /** Returns the profiles of all open computers and of all accounts. */
  async #look(): Promise<{ views: View[]; rows: ProfileCopy[] }> {
    const open = this.#computers.filter(({ isOpen }) => isOpen);
    const views = await Promise.all(
      open.map(async (computer) => {
        const before = this.#logged.get(computer) ?? 0;
        const { id, email, profiles, logged } = await computer.do(
          (before) => ({ ...user.look().user, profiles: user.profileCopies(), logged: user.logged(before) }),
          before,
        );
        this.#logged.set(computer, before + logged.length);
        // A mouse may have been asleep.
        if (logged.some((text) => text.includes("failed"))) this.wishes.interrupted(this.#nameOf(computer));
        if (id) this.#people.set(id, email.replace(/@.*/, ""));
        return { computer: this.#nameOf(computer), user: id, profiles };
      }),
    );
    const rows = await this.#profilesInAccounts(open[0]);
    this.wishes.look(views, rows);
    return { views, rows };
  }

  /** Returns the profiles in the accounts. A page reads the settings, because only pages have the tables for them. */
  async #profilesInAccounts(reader: Computer | undefined): Promise<ProfileCopy[]> {
    const rows = this.accounts.profiles();
    const keyOf = ({ user_id, client_profile_id, revision }: ProfileRow) =>
      [user_id, client_profile_id, revision].join();
    const news = rows.filter((row) => !this.#rows.has(keyOf(row)));
    const copies = news.length > 0 ? await reader?.do((rows) => user.profileCopies(rows), news) : [];
    for (const [index, copy] of copies?.entries() ?? [])
      this.#rows.set(keyOf(news[index] as ProfileRow), copy);
    return rows.flatMap((row) => this.#rows.get(keyOf(row)) ?? []);
  }

  #nameOf(computer: Computer): string {
    return PLACES[this.#computers.indexOf(computer)] ?? "";
  }
}

function differingMembers(...copies: (ProfileCopy | undefined)[]): string[] {
  const [one = {}, other = {}] = copies.map(
    (copy): Record<string, string> => (copy ? { ...copy.members, name: copy.name } : {}),
  );
  return Object.keys({ ...one, ...other }).filter((member) => one[member] !== other[member]);
}

/** Returns what differs between a computer and the account of its user. */
function compareWithAccount({ computer, user, profiles }: View, rows: readonly ProfileCopy[]): string[] {
  if (!user) return [];
  const isOwn = ({ owner, id, isPlaceholder }: ProfileCopy) =>
    !isPlaceholder && (owner === user || id.startsWith("default:"));
  // The account keeps the settings from before until the computer has read the device.
  const waiting = new Set(profiles.filter(({ isReset }) => isReset).map(({ id }) => id));
  const here = profiles.filter(isOwn);
  const there = rows.filter(({ owner, id }) => owner === user && !waiting.has(id));
  return [...new Set([...here, ...there].map(({ id }) => id))].flatMap((id) => {
    const [own, shared] = [here, there].map((copies) => copies.find((copy) => copy.id === id));
    const name = (own ?? shared)?.name;
    if (!own || !shared) return [`${name} (${id}) is only ${own ? `at ${computer}` : "in the account"}`];
    const differing = differingMembers(own, shared);
    return differing.length > 0
      ? [`${computer} and the account differ in ${name} (${id}): ${differing}`]
      : [];
  });
}
