import type { Company } from '../../dev/server/company/company'
import type { Random } from '../../dev/server/company/random'
import { newFile } from '../../dev/server/hr/people'
import { hrOf } from '../../dev/server/hr/records'
import { auditsOf } from '../../dev/server/inventory/inventoryAudit'
import type { Desk } from './desk'

type Employee = { id: number; edited: Set<string>; events: Set<string> }

/**
 * Whose files each user keeps and which lines of the stocktaking he counts, at each device and in each branch. Nobody
 * touches those of others: then the server has no reason of its own to refuse anything.
 */
export class Staff {
  private readonly people = new Map<string, Employee[]>()
  private readonly lines = new Map<string, number[]>()

  constructor(
    private readonly company: Company,
    private readonly random: () => Random,
  ) {}

  /** Somebody whose file is kept here. */
  of(desk: Desk): Employee {
    const known = this.people.get(placeOf(desk))
    if (known) return this.random().pick(known)
    const hired = [1, 2, 3].map((number) => this.hire(`${placeOf(desk)} ${number}`, desk.branch || 1))
    this.people.set(placeOf(desk), hired)
    return this.random().pick(hired)
  }

  private hire(name: string, branch_id: number): Employee {
    const { people } = this.company
    const place = { branch_id, department: '', joined_on: '2025-01-05', salary: 500_000, employee_id: null }
    const { id } = people.add({ code: `T-${people.rows.length}`, name, phone: '', job_title: '', ...place })
    hrOf(this.company).files.set(id, newFile(this.company))
    return { id, edited: new Set(), events: new Set() }
  }

  /** A line that has not been counted here: a newer count takes the place of one that waits. */
  nextLine(desk: Desk): number | undefined {
    const place = placeOf(desk)
    const known = this.lines.get(place)
    if (known) return known.pop()
    const all = [...(auditsOf(this.company).audits[0]?.lines.keys() ?? [])]
    const first = this.lines.size * LINES_OF_EACH
    this.lines.set(place, all.slice(first, first + LINES_OF_EACH))
    return this.nextLine(desk)
  }
}

const LINES_OF_EACH = 8

const placeOf = ({ name, person, branch }: Desk) => `${name} ${person} ${branch}`
