import { queryOptions } from '@tanstack/react-query'
import { permissions } from '../../../api/kestav/permissions'

export const permissionQueries = {
  catalogue: queryOptions({
    queryKey: ['permissions', 'catalog'],
    queryFn: () => permissions.catalog(),
    staleTime: 60_000,
  }),

  roles: queryOptions({ queryKey: ['permissions', 'roles'], queryFn: () => permissions.roles() }),

  templates: queryOptions({ queryKey: ['permissions', 'templates'], queryFn: () => permissions.roleTemplates() }),

  employees: queryOptions({ queryKey: ['permissions', 'employees'], queryFn: () => permissions.employees() }),

  employee: (id: number) =>
    queryOptions({
      queryKey: ['permissions', 'employee', id],
      queryFn: () => permissions.employee(id),
      // Somebody else's rights must not be taken for these.
      placeholderData: undefined,
    }),

  audit: queryOptions({ queryKey: ['permissions', 'audit'], queryFn: () => permissions.audit() }),
}
